import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import app from './vite.config.ts'

export default mergeConfig(
  app,
  defineConfig({
    test: {
      include: ['{src,service}/**/*.test.ts'],
      // Windows lets nobody exchange open files, and knows no signals: what these try can't happen there.
      exclude: process.platform === 'win32' ? ['service/{main,core/databaseFile,core/walGuard}.test.ts'] : [],
      pool: 'threads',
      testTimeout: 180_000,
      server: { deps: { inline: ['vant'] } }, // its components import their styles
    },
  }),
)
