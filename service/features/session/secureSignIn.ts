import { type Actions, type Context, signedInAction } from '../../actions'
import { refuse, sessions, user } from '../../core'
import { desktopSignIn, desktopSignInStatuses, startCode } from '../../records/office/signIns'

const findStartCode = ({ company, user }: Context) => company.first(startCode, { user_id: user.id })

function saveStartCode(context: Context, code: string) {
  if (!/^\d{6}$/.test(code)) refuse('请输入6位口令密码')
  context.company.save(startCode, { hash: sessions.hashSecret(code) }, findStartCode(context)?.id)
}

function requireStartCode(context: Context, code = '') {
  if (!sessions.verifySecret(code, findStartCode(context)?.hash)) refuse('口令密码错误')
}

/**
 * The code or fingerprint that the app asks for when it starts, and signing in to the desktop version by scanning its code.
 */
export const secureSignIn = {
  GetSecureSetting: signedInAction((_, { user: { is_command_password, is_fingerprint_password } }) => ({
    SecureSetting: { is_command_password, is_fingerprint_password },
  })),

  /** Without a new code, the stored one stays. */
  SaveSecureSetting: signedInAction((fields, context) => {
    const { is_command_password, is_fingerprint_password, login_command_password: code } = fields
    if (code) saveStartCode(context, code)
    if (is_command_password === '1' && !findStartCode(context)) refuse('请先设置口令密码')
    context.company.patch(user, context.user.id, { is_command_password, is_fingerprint_password })
  }),

  CheckLoginCommandPassword: signedInAction(({ login_command_password }, context) =>
    requireStartCode(context, login_command_password),
  ),

  ResetLoginCommandPassword: signedInAction((fields, context) => {
    requireStartCode(context, fields.old_login_command_password)
    saveStartCode(context, fields.new_login_command_password ?? '')
    context.company.patch(user, context.user.id, { is_command_password: 1 })
  }),

  OnFingerprintLoginSuccess: signedInAction(() => {}),

  /** Stores the scanned sign-in code of a desktop. The user then confirms it with `ScanAuthorizedLogin`. */
  OnScanLoginQRCode: signedInAction(({ unique_id }, { company }) => {
    if (!unique_id?.trim()) refuse('二维码无效,请刷新后重新扫描')
    company.save(desktopSignIn, { unique_id })
  }),

  ScanAuthorizedLogin: signedInAction(({ unique_id, is_login }, { company, user }) => {
    const pending =
      unique_id &&
      company.first(desktopSignIn, { unique_id, status: desktopSignInStatuses.waiting, user_id: user.id })
    if (!pending) refuse('二维码已失效,请刷新后重新扫描')
    company.patch(desktopSignIn, pending.id, {
      status: is_login === '1' ? desktopSignInStatuses.approved : desktopSignInStatuses.refused,
    })
  }),
} satisfies Actions
