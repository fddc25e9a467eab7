import { appInfo } from '@/shell/device/appInfo'
import { callNumber } from '@/shell/device/links'
import { requestAppPermission } from './permission'

/** Opens the phone's dialler with this number. */
export function makePhoneCall(number = '') {
  const success = () => callNumber(number)
  if (appInfo().platform === 'ios') return success()
  return requestAppPermission({ permissionName: '电话', toSet: true, success })
}
