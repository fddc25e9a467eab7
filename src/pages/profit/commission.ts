import { numFilter } from '@/common/numbers'

/** What a line of an order or contract brings to staff: the fields that its editor changes. */
export const commissionFields = [
  'sales_commission_rate',
  'sales_commission_amount',
  'sales_employee_id',
  'sales_employee_name',
  'technical_installation_fee_rate',
  'technical_installation_fee',
  'technical_erector_id',
  'technical_erector_name',
] as const

/** What somebody gets besides. */
export interface Commission {
  id: number | string
  employee_id: number | string
  employee_name: string
  category_id: number | string
  category_name: string
  sponsor_id: number | string
  sponsor_name: string
  project_id: number | string
  project_name: string
  date: string
  amount: number | string
  remark: string
}

const within = (value: unknown, most: number) => Math.min(Math.max(Number(value) || 0, 0), most)

/** An amount in percent of the line, and the other way round. What was typed goes no further than the line. */
export const rateOf = (amount: unknown, whole: number) =>
  whole > 0 ? numFilter((within(amount, whole) / whole) * 100) : 0
export const amountOf = (rate: unknown, whole: number) => numFilter((within(rate, 100) / 100) * whole)
