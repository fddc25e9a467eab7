import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import { stopped, useSave } from '@/components/save/useSave'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { DuplicateBill } from './duplicateBills.vue'
import { checksOf } from './entryChecks'
import { dividedBase, savedFields } from './entryFields'
import type { Entry } from './entryForm'
import { switchPettyCash } from './entryLoad'

/** The ways to finish an entry form: save and leave, save and go on with another bill, see the instalments. */
export function useBillSave(entry: Entry, startOver: () => void) {
  const { side } = entry
  /** The similar bills that the last save has met. */
  const duplicates = reactive({ open: false, bills: [] as DuplicateBill[], count: 0 })
  let goesOn = false

  const save = useSave({
    checks: () => checksOf(entry),
    service: FinanceServiceUrl,
    action: side.save,
    fields: () => savedFields(entry),
    flags: () => {
      const linked = entry.declare_id > 0 ? side.flags.linked(entry.relation_type, entry.mode !== 1) : []
      return [...side.flags.always, ...linked]
    },
    saved: () => (duplicates.open = false),
    done: () => (entry.id > 0 ? '更新账单成功' : '添加账单成功'),
    refused({ ReturnMessage, DuplicateRecordCount, DuplicateBillList, petty_cash_amount }) {
      // There is less petty cash by now: the user decides anew. A bill that stands has its own to go by.
      if (petty_cash_amount !== undefined && !entry.id) {
        entry.total_torepaid_amount = Number(petty_cash_amount)
        switchPettyCash(entry, 0)
      }
      if (!(Number(DuplicateRecordCount) > 0)) return toast(ReturnMessage, 3000)
      Object.assign(duplicates, { open: true, bills: DuplicateBillList, count: Number(DuplicateRecordCount) })
    },
  })
  const then = () => (goesOn ? { then: startOver } : {})

  return {
    save,
    duplicates,
    submit(another = false) {
      if (save.busy) return
      goesOn = another
      void save.run(then())
    },
    /** The user means it: the same save again, without a look at other bills. */
    resume: () => save.run({ ...then(), besides: { is_duplicate_bill_judgment: 0 } }),
    preview() {
      if (stopped(checksOf(entry))) return
      storage.set('divideBaseData', dividedBase(entry))
      openPage(side.instalments)
    },
  }
}
