import { spawn } from 'node:child_process'
import './install.mjs'

// Starts the service and, in front of it, the Vite server with hot reload. If one of them ends, the other ends as well.
const node = (...args) => spawn(process.execPath, args, { stdio: 'inherit' })
const children = [
  node('node_modules/tsx/dist/cli.mjs', 'watch', 'service/main.ts'),
  node('node_modules/vite/bin/vite.js'),
]
// Each gets only one signal: a second one would kill the service before it has closed the database.
let isEnding = false
const end = () => {
  isEnding = true
  for (const child of children) child.kill()
}
for (const child of children) child.on('exit', () => isEnding || end())
process.on('SIGINT', () => (isEnding = true)) // the terminal sends Ctrl+C to the children, too
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, end)
