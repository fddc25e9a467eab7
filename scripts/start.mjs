import { existsSync, readdirSync, statSync } from 'node:fs'

await import('./port.mjs')
const { run } = await import('./install.mjs')

// The app is built again only when something it is made of has changed. When that was, `ctime` says: an unpacked file
// may bring a much older time along.
const newest = (path) =>
  !existsSync(path)
    ? 0
    : statSync(path).isDirectory()
      ? Math.max(0, ...readdirSync(path).map((name) => newest(`${path}/${name}`)))
      : statSync(path).ctimeMs
const sources = ['src', 'public', 'index.html', 'package-lock.json', 'vite.config.ts', '.env', '.env.local']
if (newest('dist/whole') < Math.max(...sources.map(newest))) run('npx', 'vite', 'build', '--logLevel', 'warn')

// The service runs in this process, and ends with whoever started it.
const parent = process.ppid
const orphaned = () => process.ppid !== parent && process.kill(process.pid, 'SIGTERM')
if (process.env.npm_lifecycle_event) setInterval(orphaned, 1000).unref()
const { register } = await import('tsx/esm/api')
register()
await import('../service/main.ts')
