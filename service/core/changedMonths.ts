import { auditStatuses } from '../../src/shared/approvals'
import type { Db } from './database'
import { lockCondition } from './periodLocks'

/** Query for the figures of all months: the effects of their records by balance, and their money by category. */
const monthlyFigures = `
with approved as materialized (
  select each.id, each.book, each.kind, each.date, each.category_id, each.project_id, each.amount, each.charge_amount,
    exists (select 1 from records seals where ${lockCondition}) as is_locked
  from records each left join records whole on whole.id = each.owner_id
  where each.deleted = 0 and each.audit_status = ${auditStatuses.approved} and each.date > ''
)
select approved.book, substr(approved.date, 1, 7) as month, is_locked, ledger as what, item, party, flow,
  sum(effects.amount) as amount, sum(charge) as charge, sum(quantity) as quantity
from approved join effects on effects.record = approved.id group by 1, 2, 3, 4, 5, 6, 7
union all
select book, substr(date, 1, 7), is_locked, kind, category_id, project_id, 0,
  round(sum(amount) * 100), round(sum(charge_amount) * 100), 0
from approved group by 1, 2, 3, 4, 5, 6`

const maxReported = 5

/**
 * Runs `rebuild`, which recalculates all balances. Then lists in the terminal the months whose figures have changed, those
 * with a period lock first.
 */
export function reportChangedMonths(db: Db, rebuild: () => void): void {
  db.exec(`create temp table figures_before as ${monthlyFigures}`)
  rebuild()
  db.exec(`create temp table figures_now as ${monthlyFigures}`)
  // A ledger or kind that only one of the two versions has is no change.
  const months = db
    .prepare(
      `select month, max(is_locked) as is_locked, books.fields ->> '$.book_name' as name
       from (select * from (select * from figures_before except select * from figures_now)
         union all select * from (select * from figures_now except select * from figures_before)) changed
       join records books on books.id = changed.book
       where what in (select what from figures_before) and what in (select what from figures_now)
       group by changed.book, month order by 2 desc, changed.book, month`,
    )
    .all() as { month: string; is_locked: number; name: string }[]
  db.exec('drop table figures_before; drop table figures_now')
  for (const { month, is_locked, name } of months.slice(0, maxReported))
    console.error(
      `This version of the service calculates other figures for ${month} in the book ${name}${is_locked ? ', though it is locked' : ''}.`,
    )
  if (months.length > maxReported)
    console.error(`The same is true of ${months.length - maxReported} more months.`)
}
