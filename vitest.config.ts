import { availableParallelism, totalmem } from 'node:os'
import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import { PATIENCE } from './tests/patience.ts'
import vite from './vite.config.ts'

/** A test waits many times, and each time as long as it may; and the database is as patient. */
const patient = {
  testTimeout: 10 * PATIENCE,
  hookTimeout: 10 * PATIENCE,
  expect: { poll: { timeout: PATIENCE } },
  env: { QUERY_PATIENCE: '20' },
}

/** Each file has a server, a database and pages in the browser; half of the memory is for others. */
const FOR_A_FILE = 2 ** 31
const maxWorkers = Math.max(1, Math.min(availableParallelism(), Math.floor(totalmem() / FOR_A_FILE)))

export default mergeConfig(
  vite,
  defineConfig({
    test: {
      server: { deps: { inline: ['vant'] } },
      maxWorkers,
      projects: [
        { extends: true, test: { name: 'parts', include: ['{app,model,cloud,scripts}/**/*.test.ts'], ...patient } },
        {
          extends: true,
          test: { name: 'whole', include: ['tests/**/*.test.ts'], globalSetup: 'tests/setup.ts', ...patient },
        },
      ],
    },
  }),
)
