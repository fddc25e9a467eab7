import { userTypes, messageCodeTypes } from '../../../src/shared/users'
import { type Actions, signedInAction, publicAction } from '../../actions'
import { Book, companiesBookId, type Db, eraseCompany, refuse, sessions, user } from '../../core'
import { cancelledNumber } from '../../records/office/signIns'
import { requireMessageCode, verifyAdministrator } from '../../records/office/verifyCodes'
import { createCompany } from './newCompany'

const sharedRecords = (db: Db, now: string) =>
  new Book(db, companiesBookId, { user: { id: 0, name: '' }, now })

function requireUnusedMobile(db: Db, mobile: string, now: string) {
  if (sharedRecords(db, now).first(cancelledNumber, { mobile })) refuse('该手机号码已注销,无法注册新的账号')
  if (sessions.isLoginNameTaken(db, mobile)) refuse('该手机号码已注册')
}

function requireValidPassword(password: string, repeated = password) {
  if (password.length < 6) refuse('新密码不能小于6位')
  if (password !== repeated) refuse('两次密码不一致')
}

/** Registration, password recovery, password change, change of the mobile number, and deletion of an account. */
export const registration = {
  RegisterCompany: publicAction((fields, { db, now }) => {
    const { companyName: company_name = '', loginName: user_name = '', password = '' } = fields
    if (!company_name.trim()) refuse('公司名不能为空')
    requireValidPassword(password, fields.repassword)
    requireMessageCode({ db, now }, messageCodeTypes.register, user_name, fields)
    requireUnusedMobile(db, user_name, now)
    const person = createCompany(db, { company_name, user_name, password: sessions.digest(password) }, now)
    return { UserInfo: sessions.userInfo(person, sessions.createSession(db, person.user.id, now)) }
  }),

  ForgetPassword: publicAction((fields, { db, now }) => {
    const { mobile = '', password = '' } = fields
    requireValidPassword(password)
    const { id } = verifyAdministrator({ db, now }, messageCodeTypes.recoverPassword, mobile, fields).user
    sessions.setPassword(db, id, sessions.digest(password))
    sessions.endSessions(db, id)
  }),

  /** Ends all other sessions of the user. */
  ChangePassword: signedInAction((fields, { db, user, company, book }) => {
    const { oldpassword = '', newpassword = '', repassword = '', encryptKey = '' } = fields
    if (!sessions.verifyPassword(db, user.id, sessions.digest(oldpassword))) refuse('旧密码错误')
    requireValidPassword(newpassword, repassword)
    sessions.setPassword(db, user.id, sessions.digest(newpassword))
    sessions.endSessions(db, user.id, encryptKey)
    return { UserInfo: sessions.userInfo({ user, company }, encryptKey, book.id) }
  }),

  ChangeMobile: signedInAction((fields, { db, now, user: { id, user_type }, company }) => {
    const { password = '', newmobile = '' } = fields
    if (user_type !== userTypes.administrator) refuse('请联系主账号管理员更改手机号码')
    if (!sessions.verifyPassword(db, id, password)) refuse('登录密码错误')
    requireMessageCode({ db, now }, messageCodeTypes.changeMobile, newmobile, fields)
    requireUnusedMobile(db, newmobile, now)
    company.patch(user, id, { user_name: newmobile, telephone: newmobile })
    sessions.endSessions(db, id)
  }),

  CancellationAccount: publicAction((fields, { db, now, discardFiles }) => {
    const { loginName: mobile = '' } = fields
    const files = eraseCompany(
      verifyAdministrator({ db, now }, messageCodeTypes.cancelAccount, mobile, fields).company,
    )
    discardFiles?.(files)
    sharedRecords(db, now).save(cancelledNumber, { mobile })
  }),
} satisfies Actions
