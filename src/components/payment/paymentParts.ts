import { roundToCents } from '@/common/numbers'
import { type PageName, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { NumericValue } from '../moneyForm/moneyForm'

/** Part of an amount that is paid through one account. The editor of a split payment returns a list of them. */
export interface PaymentPart {
  paytype_id: NumericValue
  paytype_name: string
  bill_money: NumericValue
  charge_id?: NumericValue
  charge_money: NumericValue
  category_id: NumericValue
  category_name: string
  have_child: NumericValue
  category_id2: NumericValue
  category_name2: string
}

/** Returns the parts with an amount above 0. */
export const usedParts = (parts: PaymentPart[]) => parts.filter(({ bill_money }) => Number(bill_money) > 0)
/** Returns the sum of all parts, in yuan. */
export const sumPaymentParts = (parts: PaymentPart[]) =>
  roundToCents(usedParts(parts).reduce((sum, { bill_money }) => sum + Number(bill_money), 0))
/** Returns the sum of the handling charges of all parts, in yuan. */
export const sumPartCharges = (parts: PaymentPart[]) =>
  roundToCents(usedParts(parts).reduce((sum, { charge_money }) => sum + (Number(charge_money) || 0), 0))

/**
 * Opens a page on which the user splits a payment over several accounts. The calling form receives the result in its field
 * `payTypeMoneyList`, see `useResultFields`.
 * - `parts`: the parts to start with.
 * - `editorPage`: the page to open, with `query` as its parameters.
 */
export function openPartsEditor(parts: PaymentPart[], editorPage: PageName, query?: Record<string, number>) {
  storage.set('payTypeMoneyListData', parts)
  openPage(editorPage, query)
}
