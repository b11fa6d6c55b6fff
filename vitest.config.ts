import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import vite from './vite.config.ts'

export default mergeConfig(
  vite,
  defineConfig({
    test: {
      server: { deps: { inline: ['vant'] } },
      projects: [
        { extends: true, test: { name: 'parts', include: ['{app,model,cloud,scripts}/**/*.test.ts'] } },
        {
          extends: true,
          test: {
            name: 'whole',
            include: ['tests/**/*.test.ts'],
            globalSetup: 'tests/setup.ts',
            testTimeout: 60_000,
            hookTimeout: 60_000,
            expect: { poll: { timeout: 10_000 } },
          },
        },
      ],
    },
  }),
)
