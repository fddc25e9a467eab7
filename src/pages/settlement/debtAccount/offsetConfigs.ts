import type { Flag } from '@/shared/flagNames'
import { type OffsetPickerType, offsetPickerTypes } from '@/components/counterparties/partyTypes'
import type { OffsetType } from '@/components/counterparties/offsets'

/** Labels, fields and events of one kind of offset between two balances. */
export interface OffsetConfig {
  title: string
  /** Query for the picker of counterparties. */
  query: { add_type: string; comeType: OffsetPickerType }
  /** The user enters the amount, instead of selecting open bills. */
  hasAmountInput?: true
  /** The bills that the offset creates. Each needs a category. */
  createsIncome?: true
  createsExpense?: true
  /** The bills of the offset go through an account. */
  needsAccount?: true
  flags: Flag[]
}

export const offsetConfigs: Record<OffsetType, OffsetConfig> = {
  PreReceivable_HG_Receivable: {
    title: '预收款对冲应收款',
    query: {
      add_type: 'prereceivable_hg_receivable',
      comeType: offsetPickerTypes.receivedAdvanceWithReceivable,
    },
    createsIncome: true,
    flags: ['advance_sync', 'sync_receivable', 'sync_income_bill'],
  },
  PreReceivable_HG_PrePayable: {
    title: '预收款对冲预付款',
    query: { add_type: 'prereceivable_hg_prepayable', comeType: offsetPickerTypes.bothAdvances },
    hasAmountInput: true,
    flags: ['advance_sync', 'prepay_manage', 'prepay_sync'],
  },
  PrePayable_HG_Payable: {
    title: '预付款对冲应付款',
    query: { add_type: 'prepayable_hg_payable', comeType: offsetPickerTypes.paidAdvanceWithPayable },
    createsExpense: true,
    flags: ['prepay_manage', 'prepay_sync', 'sync_pay', 'sync_spend_bill'],
  },
  Receivable_HG_Payable: {
    title: '应收款对冲应付款',
    query: { add_type: 'receivable_hg_payable', comeType: offsetPickerTypes.receivableWithPayable },
    createsIncome: true,
    createsExpense: true,
    needsAccount: true,
    flags: ['sync_receivable', 'sync_pay', 'sync_income_bill', 'sync_spend_bill'],
  },
}

/** Empty fields for the categories of both bills. Pickers write their results into them. */
export const emptyOffsetCategories = {
  income_type_id: 0 as number | string,
  income_type_name: '',
  income_parent_id: 0 as number | string,
  income_have_child: 0 as number | string,
  category_id2: 0 as number | string,
  category_name2: '',
  spend_type_id: 0 as number | string,
  spend_type_name: '',
  spend_parent_id: 0 as number | string,
  spend_have_child: 0 as number | string,
  category_id3: 0 as number | string,
  category_name3: '',
}
export type OffsetCategories = typeof emptyOffsetCategories

/**
 * Returns the request fields for the categories of the bills that an offset creates:
 * - One bill: `category_id`, `category_name`, `category_id2` and `category_name2`.
 * - An income and an expense: the same names with the prefixes `income_` and `expenditure_`.
 * - No bill: no fields.
 */
export function offsetCategoryFields(
  { createsIncome, createsExpense }: OffsetConfig,
  form: OffsetCategories,
) {
  const incomeCategory = {
    category_id: form.income_type_id,
    category_name: form.income_type_name,
    category_id2: form.category_id2,
    category_name2: form.category_name2,
  }
  const expenseCategory = {
    category_id: form.spend_type_id,
    category_name: form.spend_type_name,
    category_id2: form.category_id3, // the form has separate fields for the second level of expenses
    category_name2: form.category_name3,
  }
  if (createsIncome && createsExpense)
    return {
      income_category_id: incomeCategory.category_id,
      income_category_name: incomeCategory.category_name,
      income_category_id2: incomeCategory.category_id2,
      income_category_name2: incomeCategory.category_name2,
      expenditure_category_id: expenseCategory.category_id,
      expenditure_category_name: expenseCategory.category_name,
      expenditure_category_id2: expenseCategory.category_id2,
      expenditure_category_name2: expenseCategory.category_name2,
    }
  if (createsIncome) return incomeCategory
  return createsExpense ? expenseCategory : {}
}
