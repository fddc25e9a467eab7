// Saves income bills and names each that was answered, until killed.test.ts kills it or has ended itself.
import { openBooks, sessions } from '.'
import { fillBooks, signIn } from '../company'
import { answer } from '../server'

const today = '2026-03-15'
const around = { today, now: `${today} 12:00:00`, log: console.error }
const [, , file, test] = process.argv
const db = openBooks(file)
if (!db.prepare('select 1 from records').get()) fillBooks(db, today)
const { user } = sessions.personByName(db, signIn.administrator.name, today)!
const encryptKey = sessions.openSession(db, user.id, today)
const accounts = db.prepare("select id from records where kind = 'account' limit 4").pluck().all()
const paytype_list = JSON.stringify(accounts.map((paytype_id) => ({ paytype_id, money: 25 })))
const bill = { action: 'SaveIncome', money: '100', income_date: today, detail: 'killed', paytype_list }
while (process.ppid === Number(test)) {
  const { id } = answer(
    db,
    'FinanceService',
    { userId: `${user.id}`, encryptKey, ...bill },
    { db, ...around },
  )
  process.stdout.write(`${id}\n`)
}
process.exit() // nobody listens any more
