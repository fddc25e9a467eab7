import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openDatabase } from './'

test('a process killed during a save loses no confirmed bill and leaves no incomplete one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const file = join(folder, 'books.db')
  const savedIds: number[] = []
  /** Runs a process that saves bills, and kills it after `count` of them. */
  async function saveUntilKilled(count: number) {
    const saver = spawn(process.execPath, [
      '--import',
      'tsx',
      'service/core/crash.saver.ts',
      file,
      `${process.pid}`,
    ])
    onTestFinished(() => void saver.kill('SIGKILL'))
    let printed = ''
    saver.stderr.on('data', (error) => console.error(String(error)))
    saver.stdout.on('data', (text) => {
      printed += text
      if (printed.split('\n').length > count) saver.kill('SIGKILL')
    })
    await once(saver, 'close')
    savedIds.push(...printed.split('\n').slice(0, -1).map(Number))
  }
  await saveUntilKilled(40)
  // Two processes may write to the same file: one waits for the other.
  await Promise.all([saveUntilKilled(900), saveUntilKilled(900)])

  const db = openDatabase(file)
  onTestFinished(() => void db.close())
  const bills = db
    .prepare(
      `select id, (select count(*) || ' ' || sum(amount) from effects where record = records.id) as effects,
         (select count(*) || ' ' || sum(amount) from movements where record = records.id) as movements
       from records where kind = 'income' and words like 'killed%'`,
    )
    .all() as { id: number; effects: string; movements: string }[]
  expect(savedIds.length).toBeGreaterThan(1800)
  expect(bills.map((bill) => bill.id)).toEqual(expect.arrayContaining(savedIds))
  expect(bills.length).toBeLessThanOrEqual(savedIds.length + 3)
  expect(bills.filter((bill) => bill.effects !== '4 10000' || bill.movements !== '4 10000')).toEqual([])
}, 120_000)
