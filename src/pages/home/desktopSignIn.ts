import { requestAppPermission } from '@/common/permission'
import { callService } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { scanCode } from '@/shell/device/scanner'
import { openPage } from '@/shell/pages'

/**
 * Scans the QR code that the desktop version shows, and opens the page that confirms the sign-in.
 * - `permissionName`: '摄像头' (camera) asks the user for permission before the scan. '相册' (album) needs no permission.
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
