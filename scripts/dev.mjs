import { spawn } from 'node:child_process'
import './install.mjs'

// The service and, in front of it, the app with instant reload. One ends with the other, and both with this process.
const node = (...args) => spawn(process.execPath, args, { stdio: 'inherit' })
const children = [
  node('node_modules/tsx/dist/cli.mjs', 'watch', 'service/main.ts'),
  node('node_modules/vite/bin/vite.js'),
]
// They are told once: a second signal would kill the service before it has closed the books.
let told = false
const end = () => {
  told = true
  for (const child of children) child.kill()
}
for (const child of children) child.on('exit', () => told || end())
process.on('SIGINT', () => (told = true)) // Ctrl+C reaches them by itself
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, end)
