import { auditStatuses } from '../../src/shared/approvals'
import type { Db } from './database'
import { lockCondition } from './periodLocks'

/** Query for the figures of all locked months: the effects of their records by balance, and their money by category. */
const lockedFigures = `
with closed as materialized (
  select each.id, each.book, each.kind, each.date, each.category_id, each.project_id, each.amount, each.charge_amount
  from records each left join records whole on whole.id = each.owner_id
  where each.deleted = 0 and each.audit_status = ${auditStatuses.approved} and each.date > ''
    and exists (select 1 from records seals where ${lockCondition})
)
select closed.book, substr(closed.date, 1, 7) as month, ledger as what, item, party, flow,
  sum(effects.amount) as amount, sum(charge) as charge, sum(quantity) as quantity
from closed join effects on effects.record = closed.id group by 1, 2, 3, 4, 5, 6
union all
select book, substr(date, 1, 7), kind, category_id, project_id, 0,
  round(sum(amount) * 100), round(sum(charge_amount) * 100), 0
from closed group by 1, 2, 3, 4, 5`

const maxReported = 5

/**
 * Runs `rebuild`, which recalculates all balances. Then lists in the terminal the locked months whose figures have changed.
 */
export function reportChangedLockedMonths(db: Db, rebuild: () => void): void {
  db.exec(`create temp table locked_before as ${lockedFigures}`)
  rebuild()
  db.exec(`create temp table locked_now as ${lockedFigures}`)
  // A ledger or kind that only one of the two versions has is no change.
  const months = db
    .prepare(
      `select distinct month, books.fields ->> '$.book_name' as name
       from (select * from (select * from locked_before except select * from locked_now)
         union all select * from (select * from locked_now except select * from locked_before)) changed
       join records books on books.id = changed.book
       where what in (select what from locked_before) and what in (select what from locked_now)
       order by changed.book, month`,
    )
    .all() as { month: string; name: string }[]
  db.exec('drop table locked_before; drop table locked_now')
  for (const { month, name } of months.slice(0, maxReported))
    console.error(
      `${month} in the book ${name} is locked, but this version of the service calculates other figures for it.`,
    )
  if (months.length > maxReported)
    console.error(`The same is true of ${months.length - maxReported} more locked months.`)
}
