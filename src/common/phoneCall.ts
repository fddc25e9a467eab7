import { appInfo } from '@/shell/device/appInfo'
import { callNumber } from '@/shell/device/links'
import { requestAppPermission } from './permission'

/** Calls somebody; where the phone wants a permission for it, the user is asked first. */
export function phoneCall(number = '') {
  const success = () => callNumber(number)
  if (appInfo().platform === 'ios') return success()
  return requestAppPermission({ permissionName: '电话', toSet: true, success })
}
