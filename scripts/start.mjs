import { existsSync, readdirSync, statSync } from 'node:fs'

await import('./checkPort.mjs')
const { run } = await import('./install.mjs')

// Builds the app if its sources have changed since the last build. `ctime` is the time when a file was put here; an unpacked
// file may have a much older `mtime`.
const lastChange = (path) =>
  !existsSync(path)
    ? 0
    : statSync(path).isDirectory()
      ? Math.max(0, ...readdirSync(path).map((name) => lastChange(`${path}/${name}`)))
      : statSync(path).ctimeMs
const sources = ['src', 'public', 'index.html', 'package-lock.json', 'vite.config.ts', '.env', '.env.local']
if (lastChange('dist/whole') < Math.max(...sources.map(lastChange)))
  run('npx', 'vite', 'build', '--logLevel', 'warn')

// The service runs in this process. If it was started by npm, it ends when npm has ended.
const parent = process.ppid
const endIfOrphaned = () => process.ppid !== parent && process.kill(process.pid, 'SIGTERM')
if (process.env.npm_lifecycle_event) setInterval(endIfOrphaned, 1000).unref()
const { register } = await import('tsx/esm/api')
register()
await import('../service/main.ts')
