import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import { showFailedCheck, useSave } from '@/components/save/useSave'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { DuplicateBill } from './duplicateBills.vue'
import { saveChecks } from './saveChecks'
import { instalmentPageData, billRequestFields } from './billRequestFields'
import { type BillEntry, entryModes } from './billEntryForm'
import { setPettyCashSwitch } from './billSource'

/**
 * Returns what the form of a bill needs to save:
 * - `submit()` saves the bill and closes the page.
 * - `submit({ startsAnother: true })` saves the bill and calls `startOver`, which empties the form for the next bill.
 * - `save`: the result of `useSave`. `save.isSaving` is true while the bill is being saved.
 * - `duplicates.open` becomes true if the service has found similar bills, `duplicates.bills`. Nothing is saved then.
 * - `resume()` saves the bill in spite of similar bills.
 * - `preview()` opens the page that divides the bill into instalments and saves them.
 */
export function useBillSave(entry: BillEntry, startOver: () => void) {
  const { side } = entry
  /** Similar bills that the service has found at the last save. */
  const duplicates = reactive({ open: false, bills: [] as DuplicateBill[], count: 0 })
  let addsAnother = false

  const save = useSave({
    checks: () => saveChecks(entry),
    service: FinanceServiceUrl,
    action: side.saveAction,
    fields: () => billRequestFields(entry),
    flags: () => {
      const { declare_id: sourceId, relation_type, mode } = entry
      const sourceFlags = sourceId > 0 ? side.flags.linked(relation_type, mode !== entryModes.single) : []
      return [...side.flags.always, ...sourceFlags]
    },
    onSaved: () => (duplicates.open = false),
    successMessage: () => (entry.id > 0 ? '更新账单成功' : '添加账单成功'),
    refused({ ReturnMessage, DuplicateRecordCount, DuplicateBillList, petty_cash_amount }) {
      // Petty cash has decreased since the form was loaded, so the user has to decide again. An existing bill keeps its
      // part.
      if (petty_cash_amount !== undefined && !entry.id) {
        entry.total_torepaid_amount = Number(petty_cash_amount)
        setPettyCashSwitch(entry, 0)
      }
      if (!(Number(DuplicateRecordCount) > 0)) return toast(ReturnMessage, { ms: 3000 })
      Object.assign(duplicates, { open: true, bills: DuplicateBillList, count: Number(DuplicateRecordCount) })
    },
  })
  const afterSaveOptions = () => (addsAnother ? { afterSave: startOver } : {})

  return {
    save,
    duplicates,
    submit({ startsAnother = false } = {}) {
      if (save.isSaving) return
      addsAnother = startsAnother
      void save.run(afterSaveOptions())
    },
    /** Saves again without the check for similar bills. */
    resume: () => save.run({ ...afterSaveOptions(), extraFields: { is_duplicate_bill_judgment: 0 } }),
    preview() {
      if (showFailedCheck(saveChecks(entry))) return
      storage.set('divideBaseData', instalmentPageData(entry))
      openPage(side.instalmentPage)
    },
  }
}
