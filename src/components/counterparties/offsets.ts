import type { ModuleKey } from '@/shared/rights'
import { getPms } from '@/common/session'
import { showMissingRight } from '@/common/sessionRefresh'
import { openPage } from '@/shell/pages'

/** The four ways to offset two balances with a counterparty, each with the modules whose `add` right is needed. */
const offsets = {
  PreReceivable_HG_Receivable: ['prereceivable_list', 'receivable_list'],
  PreReceivable_HG_PrePayable: ['prereceivable_list', 'prepayable_list'],
  PrePayable_HG_Payable: ['payable_list', 'prepayable_list'],
  Receivable_HG_Payable: ['payable_list', 'receivable_list'],
} satisfies Record<string, ModuleKey[]>
export type OffsetType = keyof typeof offsets

/**
 * Opens the form that offsets two balances of a counterparty against each other. Returns whether the user has the necessary
 * rights. If not, shows a message instead. `actionName` names the two balances, such as 'Receivable_HG_Payable' for
 * receivables and payables.
 */
export function goDebtAccount(actionName: OffsetType): boolean {
  const allowed = offsets[actionName].every((module) => getPms(module as ModuleKey, 'add'))
  if (allowed) openPage('debtAccount', { actionName })
  else showMissingRight()
  return allowed
}
