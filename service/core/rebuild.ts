import { auditStatuses } from '../../src/shared/approvals'
import { Book } from './book'
import type { Db } from './database'
import { kinds } from './kind'
import { ledgers } from './ledgers'
import { updateProducts } from './prices'
import { recordColumns } from './query'
import type { RecordRow } from './recordRow'

type FoundRow = RecordRow & { book: number }

/**
 * Older versions stored a correction that awaits approval in the fields of its record, and the approved version also in
 * `approval`, with the records that it owned. What the correction has changed in these is undone until it is approved.
 */
const moveCorrections = `
create temp table corrected as select id, approval from records where instr(approval, '"approved":');
update records set deleted = 1, owner_id = -owner_id where owner_id in (select id from corrected)
  and audit_status = ${auditStatuses.pending} and fields ->> '$.correction' is null;
update records set deleted = 0, owner_id = -owner_id, audit_status = ${auditStatuses.approved}
  where -owner_id in (select id from corrected)
    and id in (select value ->> 'id' from corrected, json_each(corrected.approval, '$.approved'));
update records set fields = json_remove(fields, '$.correction', '$.audit_status'),
  approval = json_set(json_remove(approval, '$.approved'), '$.correction', fields -> '$.correction')
  where id in (select id from corrected) or owner_id in (select id from corrected);
drop table corrected`

/**
 * Recalculates everything that is derived from the fields of records, such as balances, after an update of the service.
 * - Records in locked periods keep their effects, since their figures were reported. Only new ledgers get some.
 * - A record that can't be recalculated is reported in the terminal, and stays as it is.
 */
export function rebuildAll(db: Db): void {
  db.exec(moveCorrections)
  const deleteUnknown = 'delete from effects where ledger not in (select value from json_each(?))'
  db.prepare(deleteUnknown).run(JSON.stringify([...ledgers.keys()]))
  const formerLedgers = new Set(db.prepare('select distinct ledger from effects').pluck().all() as string[])
  // Products come last, since their prices depend on the price history, which is rebuilt from the other records. Sets follow their
  // parts, on whose costs theirs depend.
  const hasParts = `kind = 'product' and instr(fields, '"assemble_list":[{') > 0`
  const ids = db.prepare(`select id from records order by kind = 'product', ${hasParts}, id`).pluck().all()
  const findRow = db.prepare(`select book, ${recordColumns} from records where id = ?`)
  const rebuild = db.transaction((row: FoundRow) => {
    const book = new Book(db, row.book, { user: { id: 0, name: '' }, now: '' })
    const kind = kinds.get(row.kind)
    if (kind) book.rebuild(kind, row.id, row, formerLedgers)
    if (row.kind === 'product') updateProducts(book, [row.id], { isRebuild: true })
  })
  for (const id of ids) {
    const row = findRow.get(id) as FoundRow
    try {
      rebuild(row)
    } catch (error) {
      const { code = '' } = error as { code?: string }
      if (code.startsWith('SQLITE') && !code.startsWith('SQLITE_CONSTRAINT')) throw error // such as a full disk
      // A single damaged record must not keep the service from starting. Its former effects stay.
      console.error(`Can't migrate record ${row.id} (${row.kind}). It stays as it is:`, error)
    }
  }
}
