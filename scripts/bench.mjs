import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
ensureBrowser()
const isBuilt = run('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn')
if (!isBuilt || !run('node_modules/tsx/dist/cli.mjs', 'bench/main.ts')) process.exitCode = 1
