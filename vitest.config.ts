import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import vite from './vite.config.ts'

export default mergeConfig(
  vite,
  defineConfig({
    test: {
      include: ['{app,model,cloud}/**/*.test.ts'],
      server: { deps: { inline: ['vant'] } },
      environment: 'node',
    },
  }),
)
