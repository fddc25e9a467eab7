// Services send codes, switches and ids as numbers or as texts. Here every reply gets them as numbers, so that a page
// compares them as they are: `bill.is_recyclebin === 1`. What a page is opened with stays text.

/** The fields that hold them, by their names. */
const named =
  /^(is|has|have|can|show|allow|view|assist)_|^IsOpen|_mode_|(^|_)(id|type|status|state|mode|switch|show|required|method|rule|sort|level|kind|layer|child|debt|default|payment)\d?$/
const besides = new Set([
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

const lists = /(_(list|data|flow|array)|List|Flow)$/
const figure =
  /(^|_)((amount|balance|count|integral|money|price|profit|quantity|sum|total)(_|\d|$)|(expenditure|income|payable|receivable|tax)$)/i
/** Also those that are written like TotalMoney. */
const isFigure = (field: string) => figure.test(field.replace(/([a-z])(?=[A-Z])/g, '$1_'))

const number = (value: unknown) =>
  typeof value === 'string' && /^(0|-?[1-9]\d{0,14})$/.test(value) ? Number(value) : value

/** For `JSON.parse`. */
export function withCodes(field: string, value: unknown) {
  // What the user may do with a record: a switch for each operation.
  if (field === 'action_list' && value && typeof value === 'object')
    return Object.fromEntries(Object.entries(value).map(([operation, may]) => [operation, number(may)]))
  if (named.test(field) || besides.has(field)) return number(value)
  // Some services have nothing in the place of an empty text, or of a list without entries. A sum of nothing stays so: pages
  // show 0 for it, while an empty one isn't for the user.
  return value ?? (lists.test(field) ? [] : isFigure(field) ? null : '')
}
