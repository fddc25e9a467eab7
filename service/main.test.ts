import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'

test('creates a database on the first start, and leaves one alone that another service has open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const file = join(folder, 'data', 'books.db')
  /** Starts the service, stops it once it is ready, and returns what it has printed. */
  const start = async ({ port = 0, cwd = process.cwd() } = {}) => {
    const env = {
      ...process.env,
      PORT: `${port}`,
      // With the space that `set DATA=… && npm start` adds on Windows. The default is this file, too.
      DATA: cwd === folder ? undefined : `${file} `,
      DIST: folder,
      HOSTS: '',
      SERVICE_HOST: '',
    }
    const args = ['--import', import.meta.resolve('tsx'), resolve('service/main.ts')]
    const service = spawn(process.execPath, args, { env, cwd })
    onTestFinished(() => void service.kill('SIGKILL'))
    let printed = ''
    service.stderr.on('data', (text) => (printed += text))
    service.stdout.on('data', (text) => {
      printed += text
      service.kill('SIGHUP') // the signal of a closed terminal
    })
    await once(service, 'close')
    return printed
  }
  expect(await start()).toContain(`Created a new database with an example company: ${file}`)
  expect(readdirSync(dirname(file))).toEqual(['books.db', 'files'])
  expect(statSync(dirname(file)).mode & 0o77).toBe(0)

  // A service of another version has the database open.
  const other = new Database(file)
  other.pragma('user_version = 1')
  const listening = createServer().listen(0, '127.0.0.1')
  await once(listening, 'listening')
  expect(await start({ port: (listening.address() as AddressInfo).port })).toContain('is already in use')
  expect(await start()).toContain(`Another program is using ${file}`)
  expect(other.pragma('user_version', { simple: true })).toBe(1)
  listening.close()
  other.close()

  const secondStart = await start({ cwd: folder })
  expect(secondStart).toContain('Sign in as')
  expect(secondStart).not.toContain('example company')
})

// Only Linux can mount a folder for a single process, and some systems forbid it.
const canMount = spawnSync('unshare', ['-rm', 'true']).status === 0
test.skipIf(!canMount)(
  'packages are installed into a mounted folder, and the old ones stay if that fails',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'books-'))
    onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
    const write = (name: string, text: string) => {
      mkdirSync(dirname(join(folder, name)), { recursive: true })
      writeFileSync(join(folder, name), text, { mode: 0o755 })
    }
    const lockFile = (version: number) => JSON.stringify({ packages: { 'node_modules/vue': { version } } })
    cpSync('scripts', join(folder, 'scripts'), { recursive: true })
    cpSync('package.json', join(folder, 'package.json'))
    write('package-lock.json', lockFile(2))
    write('node_modules/.package-lock.json', lockFile(1))
    write('node_modules/better-sqlite3/index.js', 'module.exports = class {}')
    /** Starts the installation with a command in place of npm. Returns the version of the installed packages. */
    const install = (npm: string) => {
      write('bin/npm', `#!/bin/sh\nrm -r node_modules/* node_modules/.[!.]*\n${npm}`)
      const mountAndInstall = 'mount --bind node_modules node_modules && "$0" scripts/install.mjs'
      const env = { ...process.env, PATH: `${join(folder, 'bin')}:${process.env.PATH}` }
      spawnSync('unshare', ['-rm', 'sh', '-c', mountAndInstall, process.execPath], { cwd: folder, env })
      expect(readdirSync(folder)).not.toContain('node_modules.old')
      return JSON.parse(readFileSync(join(folder, 'node_modules/.package-lock.json'), 'utf8')).packages[
        'node_modules/vue'
      ].version
    }
    expect(install('exit 1')).toBe(1)
    expect(install('cp package-lock.json node_modules/.package-lock.json')).toBe(2)
  },
)
