import { beforeEach, expect, test, vi } from 'vitest'
import { emptyStorage } from '@/common/session.fixture'
import { showFailedCheck } from '@/components/save/useSave'
import { storage } from '@/shell/storage'
import { saveChecks } from './saveChecks'
import { type BillEntry, type EntryMode, emptyBillForm } from './billEntryForm'
import { billEntrySides } from './billEntrySides'

const { toastMock } = vi.hoisted(() => ({ toastMock: vi.fn() }))
vi.mock('@/shell/pages', () => ({}))
vi.mock('@/shell/messages', () => ({ toast: toastMock, confirm: toastMock }))

beforeEach(() => {
  emptyStorage()
  const required = { is_project_show: 1, is_project_required: 1, is_department_show: 1 }
  storage.set('customDataInfo', { ...required, is_department_required: 1 })
})

/** An empty entry form, with a required custom field and a picture that is still being uploaded. */
function open(side: keyof typeof billEntrySides, mode: EntryMode) {
  const customFields = { answer: '', findError: () => (customFields.answer ? undefined : '收据编号不能为空') }
  const entry = {
    side: billEntrySides[side],
    form: emptyBillForm(),
    mode,
    id: 0,
    relation_type: 0,
    dividePeriodValue: 1,
    dividePeriodNum: '',
    attached: { pictures: [{ name: 'a.png', size: 1, url: '', attach_id: 0 }], files: [] },
    charge: { handling_charge_switch: 0, charge_money: '', findError: () => false as string | false },
    customFields,
  }
  return entry as unknown as BillEntry & { customFields: { answer: string } }
}
type Opened = ReturnType<typeof open>

function trouble(entry: BillEntry) {
  toastMock.mockClear()
  return showFailedCheck(saveChecks(entry)) ? toastMock.mock.lastCall![0] : ''
}

const fill = (fields: object) => (entry: Opened) => void Object.assign(entry.form, fields)
const category = fill({ category_id: 3, category_name: '货款' })
const second = fill({ category_id2: 31, category_name2: '零售' })
const account = fill({ paytype_id: 5, paytype_name: '现金' })
const day = fill({ date: '2026-03-18' })
const handler = fill({ sponsor_id: 6, sponsor_name: '公司' })
const project = fill({ project_id: 7, project_name: '分店' })
const department = fill({ department_id: 8, department_name: '销售部' })
const answer = (entry: Opened) => void (entry.customFields.answer = '1')
const upload = (entry: Opened) => void (entry.attached.pictures = [])

type Step = [told: string, mended: (entry: Opened) => void]
const noProject: Step = ['请选择关联项目', project]
const noDepartment: Step = ['请选择关联部门', department]
const last: Step[] = [
  ['收据编号不能为空', answer],
  ['第1张图片正在上传中,请稍等...', upload],
]
const noHandler: Step = ['经手人不能为空', handler]
const dates: Step[] = [
  ['提交账单时间不能为空', fill({ date: '2026-03-undefined' })],
  ['时间格式有误,请重新选择时间', day],
]
const noAmount: Step = ['输入金额不能为0', fill({ money: '-5' })]
const noSecond: Step = ['请选择二级分类', second]
const fromAdvance = (paytype_id: number, name: string): Step[] => [
  ['支付账户不能为空', fill({ paytype_id, paytype_name: name })],
  ['请选择来往单位', fill({ payee_id: 9, payee_name: '晨光文具店' })],
]
const negative = (advance: string): Step => [`负数金额不能选择${advance}`, account]
const parent = fill({ category_id: 3, category_name: '货款', have_child: 1 })
const periods = (what: string): Step[] => [
  ['输入金额不能为0', fill({ money: '-5' })],
  ['输入金额不能为0', fill({ money: '5' })],
  [`${what}分类不能为空`, parent],
  ['支付账户不能为空', account],
  ['开始时间不能为空', day],
  noHandler,
  ['请选择分摊期数', (entry) => void (entry.dividePeriodNum = '121')],
  ['分摊期数不能大于120', (entry) => void (entry.dividePeriodNum = '120')],
  noProject,
  noDepartment,
  ...last,
]
const part = { paytype_id: 5, paytype_name: '现金', bill_money: '5', category_id: 0, category_name: '' }
const parts = (what: string): Step[] => [
  ['请选择收款账户', fill({ payTypeMoneyList: [{ ...part, bill_money: '0' }] })],
  ['请选择收款账户', fill({ payTypeMoneyList: [part] })],
  [
    `现金${what}分类不能为空`,
    fill({ payTypeMoneyList: [{ ...part, category_id: 3, category_name: '货款', have_child: 1 }] }),
  ],
  [
    '现金请选择二级分类',
    (entry) =>
      void Object.assign(entry.form.payTypeMoneyList[0]!, { category_id2: 31, category_name2: '零售' }),
  ],
]

test.each<[side: 'income' | 'spend', mode: EntryMode, steps: Step[]]>([
  [
    'income',
    1,
    [
      noAmount,
      ['收入分类不能为空', parent],
      ...fromAdvance(-1, '预收账户'),
      noSecond,
      ...dates,
      noHandler,
      noProject,
      noDepartment,
      negative('预收账户'),
      ...last,
    ],
  ],
  [
    'spend',
    1,
    [
      noAmount,
      ['支出分类不能为空', parent],
      noSecond,
      ...fromAdvance(-2, '预付账户'),
      ...dates,
      noHandler,
      noProject,
      negative('预付账户'),
      noDepartment,
      ...last,
    ],
  ],
  ['income', 2, [...parts('收入'), ...dates, noHandler, noProject, noDepartment, ...last]],
  ['spend', 2, [...parts('支出'), ...dates, noHandler, noProject, noDepartment, ...last]],
  ['income', 3, periods('收入')],
  ['spend', 3, periods('支出')],
])('%s in mode %d: shows the first missing field, in this order', (side, mode, steps) => {
  const entry = open(side, mode)
  for (const [text, mended] of steps) {
    expect(trouble(entry)).toBe(text)
    mended(entry)
  }
  expect(trouble(entry)).toBe('')
})

/** A bill that passes all checks. */
function complete(side: 'income' | 'spend', mode: EntryMode = 1) {
  const entry = open(side, mode)
  fill({ money: '100' })(entry)
  for (const step of [category, account, day, handler, project, department, answer, upload]) step(entry)
  return entry
}

test.each<[name: string, entry: Opened, change: object, message: string]>([
  [
    'a handling charge with a negative amount',
    complete('income'),
    { money: -10, charge: 5 },
    '负数金额不能开启手续费',
  ],
  ['a handling charge of 0', complete('spend'), { money: -10, charge: 0 }, ''],
  [
    'a negative amount that settles a debt',
    complete('spend'),
    { money: -10, customer_balance: 300, is_receivablepayable_offset: 1 },
    '负数金额不能抵消应付款',
  ],
  ['a write-off above the amount', complete('income'), { bad_amount: '100.01' }, '坏账金额不能大于实收金额'],
  [
    'a category for payments of shareholders',
    complete('spend'),
    { category_name: '股东分红' },
    '股东分红请到更多功能->股东分红模块添加数据',
  ],
])('%s', (_, entry, { charge, ...fields }: { charge?: number }, text) => {
  if (charge !== undefined) Object.assign(entry.charge, { handling_charge_switch: 1, charge_money: charge })
  fill(fields)(entry)
  expect(trouble(entry)).toBe(text)
})

test("an existing bill isn't checked for fields that can't be changed", () => {
  const correction = complete('income')
  fill({ have_child: 1 })(correction)
  expect(trouble(correction)).toBe('请选择二级分类')
  expect(trouble({ ...correction, isCorrection: true })).toBe('')

  const merged = complete('spend')
  fill({ category_id: 0, paytype_id: 0 })(merged)
  expect(trouble({ ...merged, isSplit: true })).toBe('')
  // Checked before or after the project, depending on the kind of bill.
  for (const [side, text] of [
    ['income', '请选择关联项目'],
    ['spend', '不能多笔账单更新'],
  ] as const) {
    const entry = complete(side, 2)
    fill({ payTypeMoneyList: [{ ...part, category_id: 3, category_name: '货款' }], project_id: 0 })(entry)
    expect(trouble({ ...entry, id: 12 })).toBe(text)
  }
})
