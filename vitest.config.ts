import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import app from './vite.config.ts'

export default mergeConfig(
  app,
  defineConfig({
    test: {
      include: ['{src,service}/**/*.test.ts'],
      // These tests replace open files or send signals, which Windows doesn't support.
      exclude: process.platform === 'win32' ? ['service/{main,core/databaseFile,core/walGuard}.test.ts'] : [],
      pool: 'threads',
      testTimeout: 180_000,
      server: { deps: { inline: ['vant'] } }, // its components import their styles
    },
  }),
)
