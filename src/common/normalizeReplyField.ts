// Services send codes, switches and ids as numbers or as strings. In every reply they are converted to numbers, so that
// pages can compare them directly: `bill.is_recyclebin === 1`. The query of a page isn't converted: its values are strings.

/** Names of the fields that contain codes, switches or ids. */
const codeFields =
  /^(is|has|have|can|show|allow|view|assist)_|^IsOpen|_mode_|(^|_)(id|type|status|state|mode|switch|show|required|method|rule|sort|level|kind|layer|child|debt|default|payment)\d?$/
/** Further fields with codes, whose names don't show it. */
const otherCodeFields = new Set([
  'add_reimbursement',
  'amount_thounsand_symbol',
  'audit_in_order',
  'delete',
  'duplicate_bill_judgment',
  'income_expenditure_offset_receivable_payable',
  'login_mp',
  'open_stock_forewarn',
  'profit_include_tax',
  'project_include_inoutbound',
  'receivable_payable_sort_field',
  'receivable_postpone_non_working_days',
  'payable_postpone_non_working_days',
  'sales_minus',
  'select_product_repeat',
  'technical_erector',
])

const listFields = /(_(list|data|flow|array)|List|Flow)$/
const amountFields =
  /(^|_)((amount|balance|count|integral|money|price|profit|quantity|sum|total)(_|\d|$)|(expenditure|income|payable|receivable|tax)$)/i
/** Whether a field contains an amount, a quantity or a count. Also recognizes names such as "TotalMoney". */
const isAmountField = (field: string) => amountFields.test(field.replace(/([a-z])(?=[A-Z])/g, '$1_'))

/** Converts a string with a whole number. Leading zeros, as in "007", keep it a string. */
const toNumber = (value: unknown) =>
  typeof value === 'string' && /^(0|-?[1-9]\d{0,14})$/.test(value) ? Number(value) : value

/**
 * Converts a field of a service's reply to the type that pages expect. Pass this function to `JSON.parse` as the second
 * parameter.
 * - Codes, switches and ids become numbers.
 * - Null becomes [] in lists and '' in texts. Amounts that are null stay null.
 */
export function normalizeReplyField(field: string, value: unknown) {
  // `action_list` has a switch for each operation that the user may carry out on a record.
  if (field === 'action_list' && value && typeof value === 'object')
    return Object.fromEntries(
      Object.entries(value).map(([operation, isAllowed]) => [operation, toNumber(isAllowed)]),
    )
  if (codeFields.test(field) || otherCodeFields.has(field)) return toNumber(value)
  if (value !== null && value !== undefined) return value
  if (listFields.test(field)) return []
  return isAmountField(field) ? null : ''
}
