import { existsSync, readFileSync } from 'node:fs'
import { hashSources } from './hashSources.mjs'

await import('./checkPort.mjs')
const { run, updateHint } = await import('./install.mjs')

// Builds the app if its sources have changed since the last build. The service may run as a user who can't write the build.
const build = 'dist/whole'
const isUpToDate = existsSync(build) && readFileSync(build, 'utf8') === hashSources()
if (!isUpToDate && !run('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn')) {
  console.error(`\n  The app is missing or outdated. ${updateHint}`)
  if (!existsSync(build)) process.exit(1)
}

// The service runs in this process. If it was started by npm, it ends when npm has ended.
const parent = process.ppid
const endIfOrphaned = () => process.ppid !== parent && process.kill(process.pid, 'SIGTERM')
if (process.env.npm_lifecycle_event) setInterval(endIfOrphaned, 1000).unref()
const { register } = await import('tsx/esm/api')
register()
await import('../service/main.ts')
