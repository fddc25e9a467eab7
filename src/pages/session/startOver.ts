import { wipeStorage } from '@/common/wipe'
import { restartAt } from '@/shell/pages'

/** Leaves an account that has gone or changed its name: the phone forgets everything and asks who signs in. */
export function startOver() {
  wipeStorage({}, [
    'sync_income_bill',
    'sync_spend_bill',
    'sync_statistic_summary',
    'sync_company_vip_info',
    'sync_index_type',
    'update_me_info',
  ])
  restartAt('login')
}
