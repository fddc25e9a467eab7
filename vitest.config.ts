import { readFileSync, readdirSync } from 'node:fs'
import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import app from './vite.config.ts'

/**
 * Tests that load their modules again, because other tests must not see what they change:
 * - They declare kinds of record or ledgers, or replace modules.
 * - They open a database without loading all kinds of record. The service remembers at its first posting which kinds there are.
 */
const isolatedTests = ['src', 'service'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => `${folder}/${name.replaceAll('\\', '/')}`)
    .filter((file) => file.endsWith('.test.ts'))
    .filter((file) =>
      /\b(defineKind|defineLedger|openDatabase(File)?|vi\.mock)\(/.test(readFileSync(file, 'utf8')),
    ),
)
// These tests replace open files or send signals, which Windows doesn't support.
const unsupportedTests =
  process.platform === 'win32' ? ['service/{main,core/databaseFile,core/walGuard}.test.ts'] : []

export default mergeConfig(
  app,
  defineConfig({
    test: {
      pool: 'threads',
      testTimeout: 180_000,
      server: { deps: { inline: ['vant'] } }, // its components import their styles
      projects: [
        {
          extends: true,
          test: {
            name: 'shared',
            include: ['{src,service}/**/*.test.ts'],
            exclude: [...isolatedTests, ...unsupportedTests],
            isolate: false,
          },
        },
        {
          extends: true,
          test: { name: 'isolated', include: isolatedTests, exclude: unsupportedTests },
        },
      ],
    },
  }),
)
