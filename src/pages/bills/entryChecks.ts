import { unfinishedUpload } from '@/shared/attachments'
import { isSameValue } from '@/common/numbers'
import { leaveToShareholders } from '@/components/moneyForm/equity'
import { instalmentChecks } from '@/components/moneyForm/instalments'
import { bookChecks, lacks } from '@/components/moneyForm/moneyForm'
import { partsOf } from '@/components/payment/parts'
import type { Check } from '@/components/save/useSave'
import { type Entry, type Mode, offsets } from './entryForm'
import type { Side } from './entrySides'

/** What can stop a bill, by name. */
function checks(entry: Entry) {
  const { side, form, merged, charge } = entry
  const { what, advance, debt, equity } = side
  const money = Number(form.money) || 0
  const parts = partsOf(form.payTypeMoneyList)
  const asked = bookChecks(form)
  const fromAdvance = isSameValue(form.paytype_id, advance.id)
  /** The parts of a bill over several accounts have their charges each. */
  const charged = !merged && charge.handling_charge_switch === 1 && Number(charge.charge_money) !== 0
  const noSecondLevel = (of: object & { have_child: unknown }) =>
    of.have_child === 1 && lacks(of, 'category', '2')

  return {
    amount: [[money === 0, '输入金额不能为0']],
    amountAbove0: [[money <= 0, '输入金额不能为0']],
    equity: [
      [
        [form, ...(entry.mode === 2 ? parts : [])].some(
          ({ category_name }) => category_name === equity.category,
        ),
        () => leaveToShareholders(equity),
      ],
    ],
    category: [[!merged && lacks(form, 'category'), `${what}分类不能为空`]],
    // A correction could not choose one.
    secondLevel: [[!merged && !entry.correction && noSecondLevel(form), '请选择二级分类']],
    account: [[!merged && lacks(form, 'paytype'), '支付账户不能为空']],
    party: [[!merged && fromAdvance && lacks(form, 'payee'), '请选择来往单位']],
    date: [
      [!form.date, '提交账单时间不能为空'],
      [!/^\d{4}-\d\d-\d\d/.test(form.date), '时间格式有误,请重新选择时间'],
    ],
    firstDate: [[!form.date, '开始时间不能为空']],
    handler: [asked.handler],
    project: [asked.project],
    department: [asked.department],
    charge: merged ? [] : [charge.check],
    negative: [
      [money < 0 && fromAdvance, `负数金额不能选择${advance.name}`],
      [money < 0 && charged, '负数金额不能开启手续费'],
      [money < 0 && offsets(form), `负数金额不能抵消${debt.name}`],
    ],
    badDebt: [[Number(form.bad_amount) > Math.max(money, 0), '坏账金额不能大于实收金额']],
    parts: [
      ...parts.flatMap((part): Check[] => [
        [lacks(part, 'category'), `${part.paytype_name}${what}分类不能为空`],
        [noSecondLevel(part), `${part.paytype_name}请选择二级分类`],
      ]),
      [!parts.length, '请选择收款账户'],
    ],
    existing: [[entry.id > 0, '不能多笔账单更新']],
    periods: instalmentChecks(entry),
    custom: [entry.custom.check],
    uploads: [() => unfinishedUpload(entry.attached)],
  } satisfies Record<string, Check[]>
}

const periods =
  'amountAbove0 category equity account firstDate handler periods project department custom uploads'
/** The order in which a bill is checked. */
const orders: Record<Side['what'], Record<Mode, string>> = {
  收入: {
    1: 'amount equity category account party secondLevel date handler project department charge negative badDebt custom uploads',
    2: 'parts equity date handler project department custom existing uploads',
    3: periods,
  },
  支出: {
    1: 'amount equity category secondLevel account party date handler project negative department badDebt custom uploads',
    2: 'parts equity date handler existing project department custom uploads',
    3: periods,
  },
}

export function checksOf(entry: Entry): Check[] {
  const all: Record<string, Check[]> = checks(entry)
  return orders[entry.side.what][entry.mode].split(' ').flatMap((name) => all[name]!)
}
