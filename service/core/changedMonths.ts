import { auditStatuses } from '../../src/shared/approvals'
import type { Db } from './database'

/** Query for the figures of all months: the effects of their records by balance, and their money by category. */
const monthlyFigures = `
with approved as materialized (
  select id, book, kind, substr(date, 1, 7) as month, category_id, project_id, amount, charge_amount
  from records where deleted = 0 and audit_status = ${auditStatuses.approved} and date > ''
)
select approved.book, month, ledger as what, item, party, flow,
  sum(effects.amount) as amount, sum(charge) as charge, sum(quantity) as quantity
from approved join effects on effects.record = approved.id group by 1, 2, 3, 4, 5, 6
union all
select book, month, kind, category_id, project_id, 0, round(sum(amount) * 100), round(sum(charge_amount) * 100), 0
from approved group by 1, 2, 3, 4, 5`

/**
 * Runs `rebuild`, which recalculates all balances. Then lists in the terminal the months whose figures have changed, and the
 * file `copy` that contains the former ones.
 */
export function reportChangedMonths(db: Db, copy: string, rebuild: () => void): void {
  db.exec(`create temp table figures as select 1 as version, * from (${monthlyFigures})`)
  rebuild()
  db.exec(`insert into figures select 2, * from (${monthlyFigures})`)
  // Unchanged figures are there twice. A ledger or kind that only one of the two versions has is no change.
  const changes = db
    .prepare(
      `select books.fields ->> '$.book_name' as name, group_concat(distinct month) as months
       from (select book, month from figures
         where what in (select what from figures group by what having min(version) < max(version))
         group by book, month, what, item, party, flow, amount, charge, quantity having count(*) = 1
         order by book, month) changed
       join records books on books.id = changed.book group by changed.book`,
    )
    .all() as { name: string; months: string }[]
  db.exec('drop table figures')
  for (const { name, months } of changes)
    console.error(`This version of the service calculates other figures for the book ${name} in ${months}.`)
  if (changes.length) console.error(`The former figures are in ${copy}.`)
}
