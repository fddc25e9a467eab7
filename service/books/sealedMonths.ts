import type { Db } from './database'
import { isHeld } from './seals'

/** What the months of sealed books and projects say: the balances that their records move, and their money by category. */
const told = `
with closed as materialized (
  select each.id, each.book, each.kind, each.date, each.category_id, each.project_id, each.amount, each.charge_amount
  from records each left join records whole on whole.id = each.owner_id
  where each.deleted = 0 and each.audit_status = 3 and each.date > ''
    and exists (select 1 from records seals where ${isHeld})
)
select closed.book, substr(closed.date, 1, 7) as month, ledger as what, item, party, flow,
  sum(effects.amount) as amount, sum(charge) as charge, sum(quantity) as quantity
from closed join effects on effects.record = closed.id group by 1, 2, 3, 4, 5, 6
union all
select book, substr(date, 1, 7), kind, category_id, project_id, 0,
  round(sum(amount) * 100), round(sum(charge_amount) * 100), 0
from closed group by 1, 2, 3, 4, 5`

/** Runs what works the books out anew, and names the sealed months that say something else since. */
export function watchSealed(db: Db, renew: () => void): void {
  db.exec(`create temp table sealed_before as ${told}`)
  renew()
  db.exec(`create temp table sealed_now as ${told}`)
  // A ledger that only one of the two versions knows says nothing else than before.
  const months = db
    .prepare(
      `select distinct month, books.fields ->> '$.book_name' as name
       from (select * from (select * from sealed_before except select * from sealed_now)
         union all select * from (select * from sealed_now except select * from sealed_before)) changed
       join records books on books.id = changed.book
       where what in (select what from sealed_before) and what in (select what from sealed_now)
       order by changed.book, month`,
    )
    .all() as { month: string; name: string }[]
  db.exec('drop table sealed_before; drop table sealed_now')
  for (const { month, name } of months.slice(0, few))
    console.error(
      `${month} of the book ${name} is sealed, and yet this version of the service reckons it otherwise.`,
    )
  if (months.length > few) console.error(`So it does with ${months.length - few} more sealed months.`)
}
const few = 5
