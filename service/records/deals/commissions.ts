import { payStatuses } from '../../../src/shared/wages'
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
import { isAvailable } from '../../core/references'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { product as products } from '../goods/products'
import { isKeptInStock } from '../goods/stockLedger'

// Commissions for selling goods and fees for installing them. The lines of a document or contract contain the amounts; each
// employee gets a `commission` record with the sum.

/**
 * Sales commission and installation fee of a line, in yuan, with the employees who get them. Rates are in percent of the
 * line's amount.
 */
export const commissionFields = {
  sales_commission_rate: serverOnly(rate),
  sales_commission_amount: serverOnly(money),
  sales_employee_id: serverOnly(idOf('employee', { isWeak: true })),
  sales_employee_name: serverOnly(text),
  technical_installation_fee_rate: serverOnly(rate),
  technical_installation_fee: serverOnly(money),
  technical_erector_id: serverOnly(idOf('employee', { isWeak: true })),
  technical_erector_name: serverOnly(text),
}
export type LineCommissions = Values<typeof commissionFields>
/** Whether the commissions of a line were calculated from its product or entered by a user. 0 in older lines: unknown. */
export const commissionModes = { calculated: 1, entered: 2 }

interface Line extends LineCommissions {
  product_id: number
  product_type: number
  commission_mode?: number
  quantity: number
  ratio: number
  amount: number
}

/**
 * Calculates the sales commission and the installation fee of a line from the settings of its product. The `seller` gets the
 * commission, the product's installer gets the fee. `ratio` is the number of base units in the line's unit.
 *
 * An installer who has left gets no new fees. He only keeps a fee that he had before: `formerInstallerId` is the installer of
 * the line before the document was changed.
 */
export function calculateLineCommissions(
  { withHiddenRecords: book }: Book,
  { product_id, quantity, ratio, amount }: Pick<Line, 'product_id' | 'quantity' | 'ratio' | 'amount'>,
  seller: { employee_id: number; employee_name: string },
  formerInstallerId?: number,
): LineCommissions {
  const product = book.get(products, product_id, { includeDeleted: true })
  const calculate = (amountPerBaseUnit: number | '', percent: number | '') => {
    // If a product has both an amount and a rate, the amount prevails.
    const lineTotal = round(
      amountPerBaseUnit
        ? amountPerBaseUnit * quantityInBaseUnit({ quantity, ratio })
        : (amount * (percent || 0)) / 100,
    )
    return { lineTotal, percentOfLine: amount ? round((lineTotal / amount) * 100) : 0 }
  }
  const salesCommission = calculate(product.sales_commission_amount, product.sales_commission_rate)
  const installationFee = calculate(
    product.technical_installation_fee,
    product.technical_installation_fee_rate,
  )
  const { technical_erector_id: installerId, technical_erector_name: installerName } = product
  const hasInstaller = installerId === formerInstallerId || isAvailable(book, installerId)
  return {
    sales_commission_rate: salesCommission.percentOfLine,
    sales_commission_amount: salesCommission.lineTotal,
    sales_employee_id: seller.employee_id,
    sales_employee_name: seller.employee_name,
    technical_installation_fee_rate: installationFee.percentOfLine,
    technical_installation_fee: installationFee.lineTotal,
    technical_erector_id: hasInstaller ? installerId : 0,
    technical_erector_name: hasInstaller ? installerName : '',
  }
}

/** Calculates the commissions for returned goods, in proportion to what is paid back for them. The amounts are positive. */
export function calculateReturnedCommissions(
  soldLine: Line,
  { amount }: Pick<Line, 'amount'>,
): LineCommissions {
  const returnedShare = soldLine.amount ? amount / soldLine.amount : 1
  return {
    ...pickFields(commissionFields, soldLine),
    sales_commission_amount: round(soldLine.sales_commission_amount * returnedShare),
    technical_installation_fee: round(soldLine.technical_installation_fee * returnedShare),
  }
}

/** Fields of what the company owes an employee: a commission or a wage. */
export const staffPayFields = {
  employee_id: idOf('employee'),
  employee_name: text,
  /**
   * Department of the document or contract, or else that of the employee when the record was entered. Reports of past months use it,
   * also after the department was deleted.
   */
  employee_department_id: serverOnly(idOf('department', { isWeak: true })),
  project_id: idOf('project'),
  project_name: text,
  date,
  amount: money,
  remark: text,
  status: { ...int, default: payStatuses.unpaid },
}

/**
 * Returns the field `employee_department_id` of a commission or wage. It stays the same when the employee moves to another
 * department.
 */
export function employeeDepartment(
  { id, employee_id, owner_id }: { id: number; employee_id: number; owner_id: number },
  book: Book,
) {
  const [row] = book.withHiddenRecords.query<{ department_id: number | null }>(
    `select coalesce(
       (select nullif(department_id, 0) from records where id = @owner_id),
       (select nullif(fields ->> 'employee_department_id', 0) from records where id = @id and employee_id = @employee_id),
       (select department_id from records where id = @employee_id)) as department_id`,
    { id, employee_id, owner_id },
  )
  return { employee_department_id: row!.department_id ?? 0 }
}

/** Commission that an employee gets for a document or contract. The record is owned by that document or contract. */
export const commission = defineKind(
  'commission',
  {
    ...staffPayFields,
    /** Code from `commissionTypes` if it is calculated from lines, 0 if it was entered by hand. */
    earning: int,
    category_id: idOf('category.commissiontype', { isWeak: true }),
    category_name: text,
    sponsor_id: idOf(['category.sponsor', 'employee'], { isWeak: true }),
    sponsor_name: text,
    data_type_cn: text,
  },
  {
    title: '提成',
    dataset: 'wages',
    hasPeriodLocks: true,
    module: 'payroll_list',
    isStaffRecord: true,
    department_id: 'employee_department_id',
    deriveFields: employeeDepartment,
    required: { employee_id: '请选择员工' },
    searchFields: ['employee_name', 'remark'],
  },
)

/** Commissions that are calculated from lines, with their stored codes and titles. */
const commissionTypes = [
  {
    typeCode: 1,
    title: '销售提成',
    getLineCommission: (line: Line) => ({
      employee_id: line.sales_employee_id,
      amount: line.sales_commission_amount,
    }),
  },
  {
    typeCode: 2,
    title: '技术安装费',
    getLineCommission: (line: Line) => ({
      employee_id: line.technical_erector_id,
      amount: line.technical_installation_fee,
    }),
  },
]

interface Deal extends BaseRecord {
  date: string
  project_id: number
  /** The contract that an order delivers, or 0. */
  contract_id?: number
  product_list: Line[]
}

/** Returns the commissions of a document or contract that were entered by hand, not calculated from its lines. */
export const listManualCommissions = (book: Book, deal: Pick<BaseRecord, 'id'>) =>
  book.getOwned(deal, commission).filter(({ earning: typeCode }) => !typeCode)

/**
 * Recalculates the commissions of a document or contract from its lines, and saves them. Call it whenever the lines change.
 * - `number`: the document number, for the remark
 * - `isReturn`: true for a return, whose commissions are negative
 * - `manualCommissions`: commissions that users have entered. By default, the stored ones are kept.
 */
export function updateCommissions(
  book: Book,
  deal: Deal,
  { number, isReturn = false }: { number: string; isReturn?: boolean },
  manualCommissions: object[] = listManualCommissions(book, deal),
): void {
  const storedCommissions = book.getOwned(deal, commission)
  const { date, project_id, contract_id, product_list } = deal
  // Employees have earned the commissions for services of a contract with its approval, not with their delivery.
  const isEarnedByContract = ({ product_type, commission_mode }: Line) =>
    !!contract_id && !isKeptInStock(product_type) && commission_mode !== commissionModes.entered
  const earningLines = product_list.filter((line) => !isEarnedByContract(line))
  const calculated = commissionTypes.flatMap(({ typeCode, title, getLineCommission }) => {
    const amountsByEmployee = new Map<number, number>()
    for (const { employee_id, amount } of earningLines.map(getLineCommission))
      if (employee_id && amount)
        amountsByEmployee.set(employee_id, round((amountsByEmployee.get(employee_id) ?? 0) + amount))
    return [...amountsByEmployee].map(([employee_id, amount]) => {
      const stored = storedCommissions.find(
        (each) => each.earning === typeCode && each.employee_id === employee_id,
      )
      return {
        id: stored?.id, // a commission that exists already is updated
        earning: typeCode,
        employee_id,
        amount: isReturn ? -amount : amount,
        date,
        project_id,
        remark: number,
        data_type_cn: title,
      }
    })
  })
  book.replaceOwned(deal, commission, [...manualCommissions, ...calculated])
}
