import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import vite from './vite.config.ts'

/** A busy machine takes its time, above all to open a database. */
const patient = { testTimeout: 60_000, hookTimeout: 60_000 }

export default mergeConfig(
  vite,
  defineConfig({
    test: {
      server: { deps: { inline: ['vant'] } },
      projects: [
        { extends: true, test: { name: 'parts', include: ['{app,model,cloud,scripts}/**/*.test.ts'], ...patient } },
        {
          extends: true,
          test: {
            name: 'whole',
            include: ['tests/**/*.test.ts'],
            globalSetup: 'tests/setup.ts',
            ...patient,
            expect: { poll: { timeout: 10_000 } },
          },
        },
      ],
    },
  }),
)
