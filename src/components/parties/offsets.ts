import type { ModuleKey } from '@/shared/rights'
import { getPms } from '@/common/session'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'

/** The four ways to set two balances with a counterparty off against each other, and what each of them needs. */
const offsets = {
  PreReceivable_HG_Receivable: ['prereceivable_list', 'receivable_list'],
  PreReceivable_HG_PrePayable: ['prereceivable_list', 'prepayable_list'],
  PrePayable_HG_Payable: ['payable_list', 'prepayable_list'],
  Receivable_HG_Payable: ['payable_list', 'receivable_list'],
} satisfies Record<string, ModuleKey[]>
export type Offset = keyof typeof offsets

/** Opens the form of an offset, if the user may enter both records; tells whether it did. */
export function goDebtAccount(actionName: Offset): boolean {
  const allowed = offsets[actionName].every((module) => getPms(module as ModuleKey, 'add'))
  if (allowed) openPage('debtAccount', { actionName })
  else toast('暂无该权限')
  return allowed
}
