import { replaceSession } from '@/common/replaceSession'
import { restartAt } from '@/shell/pages'

/** Leaves an account that has gone or changed its name: the phone forgets everything and asks who signs in. */
export function startOver() {
  replaceSession('out', undefined, [])
  restartAt('login')
}
