import { uploadError } from '@/shared/attachments'
import { isSameValue } from '@/common/numbers'
import { offerShareholderPage } from '@/components/moneyForm/shareholderBills'
import { instalmentChecks } from '@/components/moneyForm/instalments'
import { requiredFieldChecks, isReferenceMissing } from '@/components/moneyForm/moneyForm'
import { usedParts } from '@/components/payment/paymentParts'
import type { SaveCheck } from '@/components/save/useSave'
import { type BillEntry, type EntryMode, settlesOpenDebts, entryModes } from './billEntryForm'
import type { BillEntrySide } from './billEntrySides'

/** The checks by name. A check is a condition with the message that is shown if it applies. */
function checks(entry: BillEntry) {
  const { side, form, isSplit, charge } = entry
  const { label, advanceAccount, debt, equity } = side
  const money = Number(form.money) || 0
  const parts = usedParts(form.payTypeMoneyList)
  const requiredFields = requiredFieldChecks(form)
  const isPaidByAdvance = isSameValue(form.paytype_id, advanceAccount.id)
  const categorized = entry.mode === entryModes.split ? [form, ...parts] : [form]
  const isEquity = categorized.some(({ category_name }) => category_name === equity.category)
  /** The parts of a split bill have handling charges of their own. */
  const hasCharge = !isSplit && charge.handling_charge_switch === 1 && Number(charge.charge_money) !== 0
  const lacksSubcategory = (of: object & { have_child: unknown }) =>
    of.have_child === 1 && isReferenceMissing(of, 'category', { level: '2' })

  return {
    amount: [[money === 0, '输入金额不能为0']],
    amountAbove0: [[money <= 0, '输入金额不能为0']],
    // Investments and dividends are entered on pages of their own.
    equity: [[isEquity, () => offerShareholderPage(equity)]],
    category: [[!isSplit && isReferenceMissing(form, 'category'), `${label}分类不能为空`]],
    // A correction can't change the category.
    secondLevel: [[!isSplit && !entry.isCorrection && lacksSubcategory(form), '请选择二级分类']],
    account: [[!isSplit && isReferenceMissing(form, 'paytype'), '支付账户不能为空']],
    party: [[!isSplit && isPaidByAdvance && isReferenceMissing(form, 'payee'), '请选择来往单位']],
    date: [
      [!form.date, '提交账单时间不能为空'],
      [!/^\d{4}-\d\d-\d\d/.test(form.date), '时间格式有误,请重新选择时间'],
    ],
    firstDate: [[!form.date, '开始时间不能为空']],
    handler: [requiredFields.handler],
    project: [requiredFields.project],
    department: [requiredFields.department],
    charge: isSplit ? [] : [charge.findError],
    negative: [
      [money < 0 && isPaidByAdvance, `负数金额不能选择${advanceAccount.name}`],
      [money < 0 && hasCharge, '负数金额不能开启手续费'],
      [money < 0 && settlesOpenDebts(entry), `负数金额不能抵消${debt.name}`],
    ],
    badDebt: [[Number(form.bad_amount) > Math.max(money, 0), '坏账金额不能大于实收金额']],
    parts: [
      ...parts.flatMap((part): SaveCheck[] => [
        [isReferenceMissing(part, 'category'), `${part.paytype_name}${label}分类不能为空`],
        [lacksSubcategory(part), `${part.paytype_name}请选择二级分类`],
      ]),
      [!parts.length, '请选择收款账户'],
    ],
    existing: [[entry.id > 0, '不能多笔账单更新']],
    periods: instalmentChecks(entry),
    custom: [entry.customFields.findError],
    uploads: [() => uploadError(entry.attached)],
  } satisfies Record<string, SaveCheck[]>
}

const periodChecks =
  'amountAbove0 category equity account firstDate handler periods project department custom uploads'
/** Names of the checks in the order in which they run, by kind of bill and mode. */
const checkOrders: Record<BillEntrySide['label'], Record<EntryMode, string>> = {
  收入: {
    [entryModes.single]:
      'amount equity category account party secondLevel date handler project department charge negative badDebt custom uploads',
    [entryModes.split]: 'parts equity date handler project department custom existing uploads',
    [entryModes.periodic]: periodChecks,
  },
  支出: {
    [entryModes.single]:
      'amount equity category secondLevel account party date handler project negative department badDebt custom uploads',
    [entryModes.split]: 'parts equity date handler existing project department custom uploads',
    [entryModes.periodic]: periodChecks,
  },
}

/** Returns the checks to run before the entered bill is saved. Call it at each save. */
export function saveChecks(entry: BillEntry): SaveCheck[] {
  const checksByName: Record<string, SaveCheck[]> = checks(entry)
  return checkOrders[entry.side.label][entry.mode].split(' ').flatMap((name) => checksByName[name]!)
}
