import { refreshSession } from '@/common/sessionRefresh'
import { restartAt } from '@/shell/pages'

/** Leaves an account that has gone or changed its name: the phone forgets everything and asks who signs in. */
export function startOver() {
  refreshSession('out', undefined, [])
  restartAt('login')
}
