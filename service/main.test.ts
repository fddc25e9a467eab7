import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'

test('a start says where it has made books, and changes none that another service has open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const file = join(folder, 'books.db')
  /** What a start prints until it serves or ends. */
  const start = async (port = 0) => {
    const env = {
      ...process.env,
      PORT: `${port}`,
      DATA: `${file} `, // as `set DATA=… && npm start` leaves it on Windows
      DIST: folder,
      HOSTS: '',
      SERVICE_HOST: '',
    }
    const service = spawn(process.execPath, ['--import', 'tsx', 'service/main.ts'], { env })
    onTestFinished(() => void service.kill('SIGKILL'))
    let printed = ''
    service.stderr.on('data', (text) => (printed += text))
    service.stdout.on('data', (text) => {
      printed += text
      service.kill('SIGHUP') // as a terminal that is closed
    })
    await once(service, 'close')
    return printed
  }
  expect(await start()).toContain(`new ones with an example company were made: ${file}`)
  expect(readdirSync(folder).filter((name) => name.startsWith('books'))).toEqual(['books.db'])

  // Another service, of older code, has them open.
  const other = new Database(file)
  other.pragma('user_version = 1')
  const listening = createServer().listen(0, '127.0.0.1')
  await once(listening, 'listening')
  expect(await start((listening.address() as AddressInfo).port)).toContain('is taken')
  expect(await start()).toContain(`Another program uses ${file}`)
  expect(other.pragma('user_version', { simple: true })).toBe(1)
  listening.close()
  other.close()

  const again = await start()
  expect(again).toContain('Sign in as')
  expect(again).not.toContain('example company')
})
