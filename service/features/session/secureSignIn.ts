import { type Actions, type Context, signedInAction } from '../../actions'
import { refuse, sessions, user } from '../../core'
import { desktopSignIn, startCode } from '../../records/office/signIns'

const codeOf = ({ company, user }: Context) => company.first(startCode, { user_id: user.id })

function setCode(context: Context, code: string) {
  if (!/^\d{6}$/.test(code)) refuse('请输入6位口令密码')
  context.company.save(startCode, { hash: sessions.hashSecret(code) }, codeOf(context)?.id)
}

function needCode(context: Context, code = '') {
  if (!sessions.verifySecret(code, codeOf(context)?.hash)) refuse('口令密码错误')
}

/** The step that secures the start of the app, and the word that lets a desktop in. */
export const secureSignIn = {
  GetSecureSetting: signedInAction((_, { user: { is_command_password, is_fingerprint_password } }) => ({
    SecureSetting: { is_command_password, is_fingerprint_password },
  })),

  /** An empty code leaves the one that is set. */
  SaveSecureSetting: signedInAction((fields, context) => {
    const { is_command_password, is_fingerprint_password, login_command_password: code } = fields
    if (code) setCode(context, code)
    if (is_command_password === '1' && !codeOf(context)) refuse('请先设置口令密码')
    context.company.patch(user, context.user.id, { is_command_password, is_fingerprint_password })
  }),

  CheckLoginCommandPassword: signedInAction(({ login_command_password }, context) =>
    needCode(context, login_command_password),
  ),

  ResetLoginCommandPassword: signedInAction((fields, context) => {
    needCode(context, fields.old_login_command_password)
    setCode(context, fields.new_login_command_password ?? '')
    context.company.patch(user, context.user.id, { is_command_password: 1 })
  }),

  OnFingerprintLoginSuccess: signedInAction(() => {}),

  /** The scanned text of a desktop's sign-in code; the user decides on the page that follows. */
  OnScanLoginQRCode: signedInAction(({ unique_id }, { company }) => {
    if (!unique_id?.trim()) refuse('二维码无效,请刷新后重新扫描')
    company.save(desktopSignIn, { unique_id })
  }),

  ScanAuthorizedLogin: signedInAction(({ unique_id, is_login }, { company, user }) => {
    const scanned = unique_id && company.first(desktopSignIn, { unique_id, status: 0, user_id: user.id })
    if (!scanned) refuse('二维码已失效,请刷新后重新扫描')
    company.patch(desktopSignIn, scanned.id, { status: is_login === '1' ? 1 : 2 })
  }),
} satisfies Actions
