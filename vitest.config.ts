import { availableParallelism, totalmem } from 'node:os'
import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import { PATIENCE } from './tests/patience.ts'
import vite from './vite.config.ts'

/** A test may wait several times, each time for as long as PATIENCE allows. */
const patient = {
  testTimeout: 10 * PATIENCE,
  hookTimeout: 10 * PATIENCE,
  expect: { poll: { timeout: PATIENCE } },
  env: { QUERY_PATIENCE: '20' },
}

/** A test file spends half of its time waiting, so three run at once on two processors. Each needs 2 GB of memory. */
const forProcessors = Math.ceil(1.5 * availableParallelism())
const forMemory = Math.floor(totalmem() / 2 ** 31)
const maxWorkers = Math.max(1, Math.min(forProcessors, forMemory))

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
