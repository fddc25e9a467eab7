import { reactive } from 'vue'
import { ask } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/common/settings'
import { stopped, useSave } from '@/components/save/useSave'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { DuplicateBill } from './duplicateBills.vue'
import { checksOf } from './entryChecks'
import { dividedBase, savedFields } from './entryFields'
import type { Entry } from './entryForm'

/** The ways to finish an entry form: save and leave, save and go on with another bill, see the instalments. */
export function useBillSave(entry: Entry, startOver: () => void) {
  const { side } = entry
  /** The similar bills that the last save has met. */
  const duplicates = reactive({ open: false, bills: [] as DuplicateBill[], count: 0 })
  const warn = (bills: DuplicateBill[], count: number) =>
    Object.assign(duplicates, { open: true, bills, count })
  let goesOn = false
  /** The last save has brought no answer: a new bill may be in the books all the same. */
  let unanswered = false

  const save = useSave({
    checks: () => checksOf(entry),
    service: FinanceServiceUrl,
    action: `Save${side.record}`,
    fields: () => savedFields(entry, 1),
    flags: () => {
      const linked = entry.declare_id > 0 ? side.flags.linked(entry.relation_type, entry.mode !== 1) : []
      return [...side.flags.always, ...linked]
    },
    saved: () => (duplicates.open = unanswered = false),
    done: () => (entry.id > 0 ? '更新账单成功' : '添加账单成功'),
    refused({ ReturnMessage, DuplicateRecordCount, DuplicateBillList }) {
      if (!(Number(DuplicateRecordCount) > 0)) return toast(ReturnMessage, 3000)
      warn(DuplicateBillList, Number(DuplicateRecordCount))
    },
    failed({ message }) {
      toast(message)
      duplicates.open = false // the next save looks anew
      unanswered = !entry.id || entry.copy
    },
  })
  const then = () => (goesOn ? { then: startOver } : {})

  /** Looks for the bill before it is sent once more. What is found is shown, for the user to decide. */
  async function isBooked() {
    const { [side.date]: day, money, category_id, paytype_id } = savedFields(entry, 1) as Record<string, any>
    const sameDay = { start_time: day, end_time: day, start_amount: money, end_amount: money }
    let failed = false
    const reply = await ask(
      FinanceServiceUrl,
      `Get${side.record}List`,
      { pageSize: 20, pageIndex: 1, sort_order: 1, ...sameDay, category_id, paytype_id },
      {
        overlay: true,
        refused: 'silent',
        failed({ message }) {
          failed = true
          toast(message)
        },
      },
    )
    const found: Record<string, any>[] = reply?.[`${side.record}List`] ?? []
    if (found.length)
      warn(
        found.map((bill) => ({ ...bill, date: bill[side.date], amount: bill.money }) as DuplicateBill),
        Number(reply!.RecordCount),
      )
    return failed || found.length > 0
  }

  return {
    save,
    duplicates,
    async submit(another = false) {
      if (save.busy) return
      goesOn = another
      if (unanswered && (stopped(checksOf(entry)) || (await isBooked()))) return
      void save.run(then())
    },
    /** The user means it: the same save again, without a look at other bills. */
    resume: () => save.run({ ...then(), fields: () => savedFields(entry, 0) }),
    preview() {
      if (stopped(checksOf(entry))) return
      storage.set('divideBaseData', dividedBase(entry))
      openPage(side.instalments)
    },
  }
}
