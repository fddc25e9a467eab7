import { roundToCents } from '@/common/numbers'

/** Fields of a line with its commissions: that of the seller, and that for the installation. */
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

/** A manually entered commission of a deal. */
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

const clamp = (value: unknown, max: number) => Math.min(Math.max(Number(value) || 0, 0), max)

/** Converts a commission to percent of the line's amount. Invalid and negative values give 0; the maximum is 100. */
export const commissionRate = (commission: unknown, lineAmount: number) =>
  lineAmount > 0 ? roundToCents((clamp(commission, lineAmount) / lineAmount) * 100) : 0
/** Calculates a commission in yuan from its percentage of the line's amount. The percentage is limited to 0 to 100. */
export const commissionAmount = (percent: unknown, lineAmount: number) =>
  roundToCents((clamp(percent, 100) / 100) * lineAmount)
