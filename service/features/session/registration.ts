import { type Actions, signedInAction, publicAction } from '../../actions'
import { Book, type Db, eraseCompany, refuse, sessions, user } from '../../core'
import { cancelledNumber } from '../../records/office/signIns'
import { proveNumber, provenAdministrator } from '../../records/office/verifyCodes'
import { createCompany } from './newCompany'

const outside = (db: Db, now: string) => new Book(db, 0, { user: { id: 0, name: '' }, now })

function needFree(db: Db, mobile: string, now: string) {
  if (outside(db, now).first(cancelledNumber, { mobile })) refuse('该手机号码已注销,无法注册新的账号')
  if (sessions.isLoginNameTaken(db, mobile)) refuse('该手机号码已注册')
}

function needPassword(password: string, repeated = password) {
  if (password.length < 6) refuse('新密码不能小于6位')
  if (password !== repeated) refuse('两次密码不一致')
}

/** How an account begins, is recovered, changes and ends. */
export const registration = {
  RegisterCompany: publicAction((fields, { db, now }) => {
    const { companyName: company_name = '', loginName: user_name = '', password = '' } = fields
    if (!company_name.trim()) refuse('公司名不能为空')
    needPassword(password, fields.repassword)
    proveNumber({ db, now }, 1, user_name, fields)
    needFree(db, user_name, now)
    const person = createCompany(db, { company_name, user_name, password: sessions.digest(password) }, now)
    return { UserInfo: sessions.userInfo(person, sessions.createSession(db, person.user.id, now)) }
  }),

  ForgetPassword: publicAction((fields, { db, now }) => {
    const { mobile = '', password = '' } = fields
    needPassword(password)
    const { id } = provenAdministrator({ db, now }, 2, mobile, fields).user
    sessions.setPassword(db, id, sessions.digest(password))
    sessions.endSessions(db, id)
  }),

  /** The session that asks goes on; every other one of the user ends. */
  ChangePassword: signedInAction((fields, { db, user, company, book }) => {
    const { oldpassword = '', newpassword = '', repassword = '', encryptKey = '' } = fields
    if (!sessions.verifyPassword(db, user.id, sessions.digest(oldpassword))) refuse('旧密码错误')
    needPassword(newpassword, repassword)
    sessions.setPassword(db, user.id, sessions.digest(newpassword))
    sessions.endSessions(db, user.id, encryptKey)
    return { UserInfo: sessions.userInfo({ user, company }, encryptKey, book.id) }
  }),

  ChangeMobile: signedInAction((fields, { db, now, user: { id, user_type }, company }) => {
    const { password = '', newmobile = '' } = fields
    if (user_type !== 1) refuse('请联系主账号管理员更改手机号码')
    if (!sessions.verifyPassword(db, id, password)) refuse('登录密码错误')
    proveNumber({ db, now }, 4, newmobile, fields)
    needFree(db, newmobile, now)
    company.patch(user, id, { user_name: newmobile, telephone: newmobile })
    sessions.endSessions(db, id)
  }),

  CancellationAccount: publicAction((fields, { db, now, discardFiles }) => {
    const { loginName: mobile = '' } = fields
    const files = eraseCompany(provenAdministrator({ db, now }, 3, mobile, fields).company)
    discardFiles?.(files)
    outside(db, now).save(cancelledNumber, { mobile })
  }),
} satisfies Actions
