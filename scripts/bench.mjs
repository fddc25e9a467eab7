import { run } from './install.mjs'

const { needBrowser } = await import('./browser.mjs')
needBrowser()
run('npx', 'vite', 'build', '--logLevel', 'warn')
run('npx', 'tsx', 'bench/main.ts')
