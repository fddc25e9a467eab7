import { numFilter } from '@/common/numbers'
import { type PageName, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

type Code = number | string

/** The part of an amount that goes through one account, as the split editor hands it back. */
export interface Part {
  paytype_id: Code
  paytype_name: string
  bill_money: Code
  charge_id?: Code
  charge_money: Code
  category_id: Code
  category_name: string
  have_child: Code
  category_id2: Code
  category_name2: string
}

/** Those accounts of a split that have a part in the amount. */
export const partsOf = (parts: Part[]) => parts.filter(({ bill_money }) => Number(bill_money) > 0)
export const totalOf = (parts: Part[]) =>
  numFilter(partsOf(parts).reduce((sum, { bill_money }) => sum + Number(bill_money), 0))
export const chargesOf = (parts: Part[]) =>
  numFilter(partsOf(parts).reduce((sum, { charge_money }) => sum + (Number(charge_money) || 0), 0))

/** Opens the editor of the parts, which goes on from those that are there and writes `payTypeMoneyList`. */
export function editParts(parts: Part[], editor: PageName, query?: Record<string, number>) {
  storage.set('payTypeMoneyListData', parts)
  openPage(editor, query)
}
