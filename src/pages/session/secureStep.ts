import { ask } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { openPage } from '@/shell/pages'

/** The steps that secure the start of the app, each on (1) or off. */
export interface SecureSetting {
  is_command_password: number | string
  is_fingerprint_password: number | string
}

export async function loadSecureSetting(): Promise<SecureSetting> {
  const reply = await ask(UserServiceUrl, 'GetSecureSetting')
  return reply?.SecureSetting ?? { is_command_password: 0, is_fingerprint_password: 0 }
}

/** Opens the step that secures the start, as the session record asks for it; false when there is none. */
export async function openSecureStep(mode: unknown) {
  const way = Number(mode)
  if (way === 2 || (way === 3 && !(await fingerprintTrouble())))
    openPage('fingerprintLogin', { fingerprint_type: 0 })
  else if (way === 1 || way === 3) openPage('digitalPasswordLogin', { digital_type: 0 })
  else return false
  return true
}

/** Why this device cannot ask for a fingerprint; '' when it can. */
export async function fingerprintTrouble() {
  const { fingerprint } = await import('@/shell/device/fingerprint')
  if (!(await fingerprint.supported())) return '此设备不支持指纹识别'
  if (!(await fingerprint.secured())) return '此设备未设置密码锁屏，无法使用指纹识别'
  if (!(await fingerprint.enrolled())) return '此设备未录入指纹，请到设置中开启'
  return ''
}
