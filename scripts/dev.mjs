import { spawn } from 'node:child_process'
import './install.mjs'

// The service and, in front of it, the app with instant reload. One ends with the other.
const children = [
  spawn('npx', ['tsx', 'watch', 'service/main.ts'], { stdio: 'inherit' }),
  spawn('npx', ['vite'], { stdio: 'inherit' }),
]
for (const child of children) child.on('exit', () => children.forEach((other) => other.kill()))
