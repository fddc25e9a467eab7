import { requestAppPermission } from '@/common/permission'
import { callService } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { scanCode } from '@/shell/device/scanner'
import { openPage } from '@/shell/pages'

/**
 * Scans the code that the desktop version shows, and opens the page that confirms the sign-in there. `permissionName` is the
 * app permission to ask for first: camera ('摄像头') or album ('相册').
 */
export function signInDesktop(permissionName: '摄像头' | '相册') {
  return requestAppPermission({
    permissionName,
    toSet: true,
    async success() {
      const code = await scanCode()
      if (!code) return
      const reply = await callService(
        UserServiceUrl,
        'OnScanLoginQRCode',
        { unique_id: code },
        { overlay: true },
      )
      if (reply) openPage('pcLogin', { codeValue: code })
    },
  })
}
