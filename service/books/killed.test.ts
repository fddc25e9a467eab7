import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openBooks } from '.'

test('a process killed while it saves loses no answered bill and leaves none half booked', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const file = join(folder, 'books.db')
  const answered: number[] = []
  async function saveUntil(enough: number) {
    const saver = spawn(process.execPath, [
      '--import',
      'tsx',
      'service/books/killed.saver.ts',
      file,
      `${process.pid}`,
    ])
    onTestFinished(() => void saver.kill('SIGKILL'))
    let printed = ''
    saver.stderr.on('data', (error) => console.error(String(error)))
    saver.stdout.on('data', (text) => {
      printed += text
      if (printed.split('\n').length > enough) saver.kill('SIGKILL')
    })
    await once(saver, 'close')
    answered.push(...printed.split('\n').slice(0, -1).map(Number))
  }
  await saveUntil(40)
  // Two at once wait for each other.
  await Promise.all([saveUntil(900), saveUntil(900)])

  const db = openBooks(file)
  onTestFinished(() => void db.close())
  const bills = db
    .prepare(
      `select id, (select count(*) || ' ' || sum(amount) from effects where record = records.id) as effects,
         (select count(*) || ' ' || sum(amount) from movements where record = records.id) as movements
       from records where kind = 'income' and words like 'killed%'`,
    )
    .all() as { id: number; effects: string; movements: string }[]
  expect(answered.length).toBeGreaterThan(1800)
  expect(bills.map((bill) => bill.id)).toEqual(expect.arrayContaining(answered))
  expect(bills.length).toBeLessThanOrEqual(answered.length + 3)
  expect(bills.filter((bill) => bill.effects !== '4 10000' || bill.movements !== '4 10000')).toEqual([])
}, 120_000)
