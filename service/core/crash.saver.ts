// Saves income bills and prints the id of each, until crash.test.ts kills this process or ends itself.
import { openDatabase, sessions } from './'
import { fillBooks, signIn } from '../sampleData'
import { answer } from '../server'

const today = '2026-03-15'
const context = { today, now: `${today} 12:00:00`, log: console.error }
const [, , file, testProcess] = process.argv
const db = openDatabase(file)
if (!db.prepare('select 1 from records').get()) fillBooks(db, today)
const { user } = sessions.personByName(db, signIn.administrator.name, today)!
const encryptKey = sessions.createSession(db, user.id, today)
const accounts = db.prepare("select id from records where kind = 'account' limit 4").pluck().all()
const paytype_list = JSON.stringify(accounts.map((paytype_id) => ({ paytype_id, money: 25 })))
const bill = { action: 'SaveIncome', money: '100', income_date: today, detail: 'killed', paytype_list }
while (process.ppid === Number(testProcess)) {
  const { id } = answer(
    db,
    'FinanceService',
    { userId: `${user.id}`, encryptKey, ...bill },
    { db, ...context },
  )
  process.stdout.write(`${id}\n`)
}
process.exit() // the test has ended
