import {
  type Book,
  type Values,
  int,
  date,
  idOf,
  defineKind,
  money,
  serverOnly,
  pickFields,
  rate,
  round,
  text,
} from '../../core'
import type { BaseRecord } from '../../core/kind'
import { piecesOf } from '../goods/goodsLines'
import type { Product } from '../goods/products'

// What selling and installing goods brings to staff: it stands in the lines of an order or contract, and is owed from then
// on.

/** What a line brings, and to whom. Each rate tells which part of the line's amount that is, in percent. */
export const commissions = {
  sales_commission_rate: serverOnly(rate),
  sales_commission_amount: serverOnly(money),
  sales_employee_id: serverOnly(idOf('employee', { isWeak: true })),
  sales_employee_name: serverOnly(text),
  technical_installation_fee_rate: serverOnly(rate),
  technical_installation_fee: serverOnly(money),
  technical_erector_id: serverOnly(idOf('employee', { isWeak: true })),
  technical_erector_name: serverOnly(text),
}
export type Commissions = Values<typeof commissions>
/** Whether what a line brings follows from its product, or somebody has said it; 0 where that isn't known. */
export const commissionModes = { reckoned: 1, typed: 2 }

interface Line extends Commissions {
  quantity: number
  ratio: number
  amount: number
}

/** What a product says that a line of it brings: so much for each piece, or a part of what the line comes to. */
export function commissionOf(
  product: Product,
  { quantity, ratio, amount }: Pick<Line, 'quantity' | 'ratio' | 'amount'>,
  seller: { employee_id: number; employee_name: string },
): Commissions {
  const share = (each: number | '', rate: number | '') => {
    const sum = round(each ? each * piecesOf({ quantity, ratio }) : (amount * (rate || 0)) / 100)
    return { sum, rate: amount ? round((sum / amount) * 100) : 0 }
  }
  const selling = share(product.sales_commission_amount, product.sales_commission_rate)
  const installing = share(product.technical_installation_fee, product.technical_installation_fee_rate)
  return {
    sales_commission_rate: selling.rate,
    sales_commission_amount: selling.sum,
    sales_employee_id: seller.employee_id,
    sales_employee_name: seller.employee_name,
    technical_installation_fee_rate: installing.rate,
    technical_installation_fee: installing.sum,
    technical_erector_id: product.technical_erector_id,
    technical_erector_name: product.technical_erector_name,
  }
}

/** Of what a line has brought that part that its returned goods take back. */
export function takenBack(line: Line, { quantity, ratio }: Pick<Line, 'quantity' | 'ratio'>): Commissions {
  const part = (quantity * ratio) / (line.quantity * line.ratio || 1)
  return {
    ...pickFields(commissions, line),
    sales_commission_amount: round(line.sales_commission_amount * part),
    technical_installation_fee: round(line.technical_installation_fee * part),
  }
}

/** What the company owes one of its staff. */
export const owedToStaff = {
  employee_id: idOf('employee'),
  employee_name: text,
  project_id: idOf('project'),
  project_name: text,
  date,
  amount: money,
  remark: text,
  /** 1 still to be paid, 2 paid. */
  status: { ...int, default: 1 },
}

/** What somebody is owed for an order or contract, which it belongs to. */
export const commission = defineKind(
  'commission',
  {
    ...owedToStaff,
    /** Which of `earnings` it adds up; 0 for what was entered besides. */
    earning: int,
    category_id: idOf('category.commissiontype', { isWeak: true }),
    category_name: text,
    sponsor_id: idOf(['category.sponsor', 'employee'], { isWeak: true }),
    sponsor_name: text,
    /** What it is for. */
    data_type_cn: text,
  },
  {
    title: '提成',
    dataset: 'wages',
    hasPeriodLocks: true,
    module: 'payroll_list',
    isStaffRecord: true,
    required: { employee_id: '请选择员工' },
    searchFields: ['employee_name', 'remark'],
  },
)

/** What lines bring to staff, by the codes under which it is kept. */
const earnings = [
  {
    earning: 1,
    data_type_cn: '销售提成',
    of: (line: Line) => ({ employee_id: line.sales_employee_id, amount: line.sales_commission_amount }),
  },
  {
    earning: 2,
    data_type_cn: '技术安装费',
    of: (line: Line) => ({ employee_id: line.technical_erector_id, amount: line.technical_installation_fee }),
  },
]

interface Deal extends BaseRecord {
  date: string
  project_id: number
  product_list: Line[]
}

/** What staff is owed for a deal besides what its lines bring. */
export const enteredCommissions = (book: Book, deal: Pick<BaseRecord, 'id'>) =>
  book.getOwned(deal, commission).filter(({ earning }) => !earning)

/**
 * Makes what staff is owed for a deal what its lines say now, one record for each person and earning, beside what was
 * entered. Of goods that come back it is taken back.
 */
export function keepCommissions(
  book: Book,
  deal: Deal,
  { number, returned = false }: { number: string; returned?: boolean },
  entered: object[] = enteredCommissions(book, deal),
): void {
  const before = book.getOwned(deal, commission)
  const { date, project_id, product_list } = deal
  const earned = earnings.flatMap(({ earning, data_type_cn, of }) => {
    const sums = new Map<number, number>()
    for (const { employee_id, amount } of product_list.map(of))
      if (employee_id && amount) sums.set(employee_id, round((sums.get(employee_id) ?? 0) + amount))
    return [...sums].map(([employee_id, amount]) => ({
      id: before.find((each) => each.earning === earning && each.employee_id === employee_id)?.id,
      earning,
      employee_id,
      amount: returned ? -amount : amount,
      date,
      project_id,
      remark: number,
      data_type_cn,
    }))
  })
  book.setOwned(deal, commission, [...entered, ...earned])
}
