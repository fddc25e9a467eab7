import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
ensureBrowser()
run('npx', 'vite', 'build', '--logLevel', 'warn')
run('npx', 'tsx', 'bench/main.ts')
