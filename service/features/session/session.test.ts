import { afterEach, expect, test, vi } from 'vitest'
import { sessions } from '../../core'
import { skipUsedIds } from '../../core/database'
import { createTestBooks, signIn } from '../../sampleData'
import { replaceDefaultPasswords } from '../../sampleData/defaultPasswords'
import { answer } from '../../server'
import { latestPictureCode } from '../../records/office/verifyCodes'

type Fields = Record<string, string | number>

/** Creates the sample data, functions that call actions, and lists of text messages and discarded files. */
function start() {
  const db = createTestBooks('2026-03-15')
  const messages: string[] = []
  const discarded: string[] = []
  const options = {
    db,
    today: '2026-03-15',
    now: '2026-03-15 09:00:00',
    log: (line: string) => messages.push(line),
    discardFiles: (paths: string[]) => discarded.push(...paths),
  }
  const ask = (action: string, fields: Fields = {}, service = 'UserService'): Record<string, any> => {
    const texts = Object.entries({ action, ...fields }).map(([key, value]) => [key, String(value)])
    const reply = answer(db, service, Object.fromEntries(texts), options)
    return reply.ReturnValue === 'true' ? reply : { refused: reply.ReturnMessage }
  }
  const login = (loginName: string, password: string) => {
    const { refused, UserInfo } = ask('Login', { loginName, password: sessions.digest(password) })
    return refused ?? { userId: UserInfo.UserId, encryptKey: UserInfo.encryptKey, book_id: UserInfo.book_id }
  }
  /** Requests a text message to a mobile number, and returns the request fields that verify the number. */
  const verifyNumber = (mobile: string, code_type: number) => {
    const { instance_id } = ask('GetGraphicVerificationCode').GraphicVerificationCodeInfo
    const verifyinstanceid = `${mobile}${Date.now()}`
    const graphic_code = latestPictureCode(db)
    const fields = { mobile, code_type, verifyinstanceid, graphic_code, gcode_instanceid: instance_id }
    expect(ask('SendSMSVerificationCodeWithGraphic', fields)).not.toHaveProperty('refused')
    expect(messages.at(-1)).toContain(mobile)
    return { verifyinstanceid, verifycode: messages.at(-1)!.slice(-6) }
  }
  return { db, ask, login, verifyNumber, messages, discarded }
}
const { name: mobile, password } = signIn.administrator
afterEach(() => void vi.useRealTimers())

test('a code is valid once, for one number, purpose and message, for ten minutes and five tries', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { ask, verifyNumber } = start()
  const recover = (proof: Fields, more: Fields = {}) =>
    ask('ForgetPassword', { mobile, password: 'secret1', ...proof, ...more }).refused
  const wrongCode = '验证码错误或已失效,请核对后再试,或重新获取'

  const proof = verifyNumber(mobile, 2)
  expect(recover(proof, { mobile: signIn.clerk.name })).toBe(wrongCode)
  expect(recover(proof, { verifyinstanceid: '' })).toBe(wrongCode)
  expect(recover(verifyNumber(mobile, 3))).toBe(wrongCode)
  expect(recover(proof)).toBeUndefined()
  expect(recover(proof)).toBe(wrongCode)

  const late = verifyNumber(mobile, 2)
  vi.advanceTimersByTime(11 * 60_000)
  expect(recover(late)).toBe(wrongCode)

  const guessed = verifyNumber(mobile, 2)
  const other = guessed.verifycode === '000000' ? '000001' : '000000'
  for (let n = 0; n < 5; n++) expect(recover(guessed, { verifycode: other })).toBe(wrongCode)
  expect(recover(guessed)).toBe(wrongCode)
  // Requesting new messages doesn't allow more guesses: after ten wrong codes the number is locked for the day.
  const again = verifyNumber(mobile, 3)
  const refused = () => ask('CancellationAccount', { loginName: mobile, ...again, verifycode: other }).refused
  expect(Array.from({ length: 5 }, refused)).toContain('该手机号今天输错验证码次数过多,请明天再试')
  expect(ask('CancellationAccount', { loginName: mobile, ...again }).refused).toContain('请明天再试')
})

test('a picture code sends messages to one number, and only if it was typed correctly', () => {
  const { db, ask, messages } = start()
  const { instance_id, gcode_src } = ask('GetGraphicVerificationCode').GraphicVerificationCodeInfo
  expect(gcode_src).toMatch(/^data:image\/svg\+xml,/)
  const send = (fields: Fields) =>
    ask('SendSMSVerificationCodeWithGraphic', {
      mobile,
      code_type: 1,
      gcode_instanceid: instance_id,
      graphic_code: latestPictureCode(db),
      ...fields,
    }).refused
  const wrongCode = '图形验证码错误或已失效,可点击图片换一张'
  expect(send({ graphic_code: '' })).toBe(wrongCode)
  expect(send({ mobile: '1380000000' })).toBe('手机号不正确')
  expect(send({})).toBeUndefined()
  expect(send({ mobile: signIn.clerk.name })).toBe(wrongCode)
  expect(send({})).toBeUndefined()
  expect(messages).toHaveLength(2)
})

test('no digit of a picture code is drawn the same way twice', () => {
  const { ask } = start()
  const strokes = Array.from({ length: 50 }, () => {
    const { gcode_src } = ask('GetGraphicVerificationCode').GraphicVerificationCodeInfo
    const digits = [...decodeURIComponent(gcode_src).matchAll(/ d="([^"]+)"/g)].at(-1)![1]!
    return digits.split('M').slice(1)
  }).flat()
  expect(strokes.length).toBeGreaterThan(50 * 8)
  expect(new Set(strokes).size).toBeGreaterThan(strokes.length * 0.99)
})

test('a number gets five messages at once, then one every 12 minutes, whatever their purpose', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { verifyNumber, ask, db, messages } = start()
  const refused = () => {
    const { instance_id } = ask('GetGraphicVerificationCode').GraphicVerificationCodeInfo
    const fields = {
      mobile,
      code_type: 1,
      gcode_instanceid: instance_id,
      graphic_code: latestPictureCode(db),
    }
    return ask('SendSMSVerificationCodeWithGraphic', fields).refused
  }
  for (const code_type of [1, 2, 3, 4, 5]) verifyNumber(mobile, code_type)
  expect(refused()).toBe('该手机号刚收到多条验证码短信,请12分钟后再获取')
  expect(messages).toHaveLength(5)
  verifyNumber('13900000006', 1)
  vi.advanceTimersByTime(12 * 60_000)
  verifyNumber(mobile, 2)
  vi.advanceTimersByTime(2 * 60_000)
  expect(refused()).toContain('请10分钟后')
  vi.advanceTimersByTime(60 * 60_000)
  for (let n = 0; n < 5; n++) verifyNumber(mobile, n)
  vi.setSystemTime(Date.now() - 86_400_000) // the clock was ahead and has been corrected
  verifyNumber(mobile, 1)
})

test('a code doesn’t open a disabled account, and refusals don’t reveal who has a number', () => {
  const { db, ask, login, verifyNumber } = start()
  const session = login(mobile, password)
  const other = '13900000005'
  const account = { user_name: other, real_name: '合伙人', password: 'secret1', role_id: 3 }
  const { id } = ask('SaveUser_Step1', { ...session, ...account }).UserInfo
  const partner = login(other, 'secret1')
  const requests: [string, number, Fields][] = [
    ['ForgetPassword', 2, { password: 'secret2' }],
    ['CancellationAccount', 3, {}],
    ['ClearData', 5, { book_id: session.book_id }],
  ]
  const refusals = (number: string, hasCode = true) =>
    requests.map(([action, code_type, fields]) => {
      const proof = hasCode ? verifyNumber(number, code_type) : { verifycode: '' }
      return ask(action, { mobile: number, loginName: number, ...fields, ...proof }).refused
    })
  for (const number of [mobile, signIn.clerk.name, '13900000004'])
    expect(new Set(refusals(number, false))).toEqual(new Set(['验证码错误或已失效,请核对后再试,或重新获取']))
  expect(new Set(refusals(signIn.clerk.name))).toEqual(new Set(['该手机号码不是主账号']))

  ask('SaveUser_Step1', { ...session, ...account, id, is_lock: 1 })
  const records = () => db.prepare('select count(*) from records').pluck().get()
  const before = records()
  const closed = '该账号已停用,请联系管理员'
  expect([...refusals(other), login(other, 'secret1'), ask('StartLogin', partner).refused]).toEqual(
    Array(5).fill(closed),
  )
  expect(records()).toBe(before)
})

test('a login name is found in other spellings, unless several accounts match', () => {
  const { db, ask, login } = start()
  const session = login(mobile, password)
  const add = (user_name: string) =>
    ask('SaveUser_Step1', { ...session, user_name, real_name: '小禾', password: 'secret1', role_id: 3 })
  expect(login(`${mobile.slice(0, 3)} ${mobile.slice(3, 7)} ${mobile.slice(7)}`, password)).toHaveProperty(
    'userId',
  )
  const id = add('  xiaoHe ').UserInfo.id
  for (const name of ['xiaoHe', 'Xiaohe ', '\u3000XIAOHE'])
    expect(login(name, 'secret1')).toMatchObject({ userId: id })
  expect(add('Xiaohe').refused).toBe('该登录账号已被使用,请换一个')
  expect(add(' ').refused).toBe('登录账号不能为空')
  // A number pasted from a phone's contacts.
  const pasted = add('+86 139 1111 2222').UserInfo.id
  for (const name of ['+86 139 1111 2222', '13911112222'])
    expect(login(name, 'secret1')).toMatchObject({ userId: pasted })

  // Older databases may contain two names that differ only in case.
  const similarId = add('xiaohe2').UserInfo.id
  db.prepare(`update records set fields = json_set(fields, '$.user_name', 'XiaoHe') where id = ?`).run(
    similarId,
  )
  const results = ['xiaoHe', 'XiaoHe ', 'xiaohe'].map((name) => login(name, 'secret1'))
  expect(results).toMatchObject([{ userId: id }, { userId: similarId }, '账号或密码错误'])
  // Or only in a dash.
  const [one, other] = ['Dian1', 'dian2'].map((name) => add(name).UserInfo.id)
  expect(login('DIAN-1', 'secret1').userId).toBe(one)
  db.prepare(`update records set fields = json_set(fields, '$.user_name', 'dian-1') where id = ?`).run(other)
  expect(['dian1', 'Dian-1'].map((name) => login(name, 'secret1').userId)).toEqual([one, other])
  expect(add('xiaohe').refused).toBe('该登录账号已被使用,请换一个')
  const changed = ask('SaveUser_Step1', { ...session, id: similarId, user_name: 'XiaoHe', real_name: '老何' })
  expect(changed.UserInfo).toMatchObject({ user_name: 'XiaoHe', real_name: '老何' })
})

test('a registered company gets an account book, and its number can’t register again', () => {
  const { ask, login, verifyNumber } = start()
  const register = (loginName: string, proof: Fields) =>
    ask('RegisterCompany', {
      companyName: '新禾',
      loginName,
      password: 'abc123',
      repassword: 'abc123',
      ...proof,
    })
  const number = '13900000009'
  const { UserInfo } = register(number, verifyNumber(number, 1))
  expect(UserInfo).toMatchObject({ UserName: number, CompanyName: '新禾', UserType: 1, secure_login_mode: 0 })
  const session = login(number, 'abc123')
  const { CategoryList } = ask('GetCategoryList', { ...session, category_type: 'paytype' }, 'CategoryService')
  expect(CategoryList).toHaveLength(1)
  expect(register(number, verifyNumber(number, 1)).refused).toBe('该手机号码已注册')
})

test('a password change ends all other sessions, and a password recovery ends all sessions', () => {
  const { ask, login, verifyNumber } = start()
  const [here, elsewhere] = [login(mobile, password), login(mobile, password)]
  const change = { ...here, newpassword: 'secret2', repassword: 'secret2' }
  expect(ask('ChangePassword', { ...change, oldpassword: 'x' }).refused).toBe('旧密码错误')
  const { UserInfo } = ask('ChangePassword', { ...change, oldpassword: password })
  expect(UserInfo).toMatchObject({ UserId: here.userId, encryptKey: here.encryptKey })
  expect(ask('StartLogin', here)).toHaveProperty('UserInfo')
  expect(ask('StartLogin', elsewhere).refused).toBe('登录已失效,请重新登录')

  const recover = (number: string) =>
    ask('ForgetPassword', { mobile: number, password: 'secret3', ...verifyNumber(number, 2) }).refused
  expect(recover(signIn.clerk.name)).toBe('该手机号码不是主账号')
  expect(recover(mobile)).toBeUndefined()
  expect(ask('StartLogin', here)).toHaveProperty('refused')
  expect(login(mobile, 'secret2')).toBe('账号或密码错误')
  expect(login(mobile, 'secret3')).toHaveProperty('userId')
})

test('a session ends after half a year without use', () => {
  const { db } = start()
  const { id } = sessions.personByName(db, mobile, '')!.user
  const key = sessions.createSession(db, id, '2026-01-05 09:00:00')
  const use = (day: string) => () => sessions.authenticate(db, `${id}`, key, `${day} 08:00:00`).user.id
  for (const day of ['2026-06-30', '2026-06-30', '2026-12-29']) expect(use(day)()).toBe(id)
  expect(use('2027-06-30')).toThrow('登录已失效')
})

test('a known default password is replaced by a random one, once, but not that of a new employee', () => {
  const { db, ask, login } = start()
  const session = login(mobile, password)
  skipUsedIds(db)
  ask('SaveUser_Step1', { ...session, user_name: '小李', real_name: '李想', password })
  ask('ChangePassword', { ...session, oldpassword: password, newpassword: 'secret2', repassword: 'secret2' })
  const clerk = login(signIn.clerk.name, signIn.clerk.password)
  const newPasswords = replaceDefaultPasswords(db)
  expect(newPasswords).toEqual([{ name: signIn.clerk.name, password: expect.stringMatching(/^\w{10}$/) }])
  expect(login(signIn.clerk.name, signIn.clerk.password)).toBe('账号或密码错误')
  expect(login(signIn.clerk.name, newPasswords[0]!.password)).toHaveProperty('userId')
  expect(ask('StartLogin', clerk)).toHaveProperty('refused')
  expect(login(mobile, 'secret2')).toHaveProperty('userId')
  expect(sessions.isLoginNameTaken(db, '小李')).toBe(true)
  expect(replaceDefaultPasswords(db)).toEqual([])
})

test('the administrator can change the mobile number', () => {
  const { ask, login, verifyNumber } = start()
  const number = '13900000008'
  const session = login(mobile, password)
  const move = (newmobile: string, fields: Fields = {}) =>
    ask('ChangeMobile', {
      ...session,
      newmobile,
      password: sessions.digest(password),
      ...verifyNumber(newmobile, 4),
      ...fields,
    }).refused
  expect(move(number, { password: 'x' })).toBe('登录密码错误')
  expect(move(signIn.clerk.name)).toBe('该手机号码已注册')
  expect(move(number, login(signIn.clerk.name, signIn.clerk.password))).toBe('请联系主账号管理员更改手机号码')
  expect(move(number)).toBeUndefined()
  expect(login(mobile, password)).toBe('账号或密码错误')
  expect(login(number, password)).toHaveProperty('userId')
})

test('a deleted company leaves only its number, which can’t register again', () => {
  const { db, ask, login, verifyNumber, discarded } = start()
  const other = '13900000007'
  const proof = verifyNumber(other, 1)
  ask('RegisterCompany', { companyName: '邻居', loginName: other, password: 'abc123', ...proof })
  const neighbour = login(other, 'abc123')
  const session = login(mobile, password)
  const file = (who: object, album_filepath: string) =>
    ask('SaveFeedback', { ...who, remark: '见图', album_filepath }, 'FeedbackService')
  file(neighbour, '/files/shared.png')
  file(session, '/files/shared.png,/files/own.png')

  expect(ask('CancellationAccount', { loginName: mobile, ...verifyNumber(mobile, 3) })).not.toHaveProperty(
    'refused',
  )
  expect(discarded).toEqual(['/files/own.png'])
  expect(ask('StartLogin', session).refused).toBe('登录已失效,请重新登录')
  expect(login(signIn.clerk.name, signIn.clerk.password)).toBe('账号或密码错误')
  const countRows = (table: string) =>
    db.prepare(`select count(*) from ${table} where book = ?`).pluck().get(session.book_id)
  expect(['records', 'effects', 'movements'].map(countRows)).toEqual([0, 0, 0])
  expect(db.prepare('select count(*) from passwords').pluck().get()).toBe(1)

  expect(ask('StartLogin', neighbour)).toHaveProperty('UserInfo')
  const again = { companyName: '青禾', loginName: mobile, password: 'abc123', ...verifyNumber(mobile, 1) }
  expect(ask('RegisterCompany', again).refused).toBe('该手机号码已注销,无法注册新的账号')
})

test('the start code is kept when only the fingerprint setting changes', () => {
  const { ask, login } = start()
  const session = login(mobile, password)
  const as = (action: string, fields: Fields = {}) => ask(action, { ...session, ...fields })
  const set = (code: 0 | 1, finger: 0 | 1, login_command_password = '') =>
    as('SaveSecureSetting', {
      is_command_password: code,
      is_fingerprint_password: finger,
      login_command_password,
    }).refused
  const check = (login_command_password: string) =>
    as('CheckLoginCommandPassword', { login_command_password }).refused
  const mode = () => as('StartLogin').UserInfo.secure_login_mode

  expect(check('')).toBe('口令密码错误')
  expect(set(1, 0)).toBe('请先设置口令密码')
  expect(set(1, 0, '246810')).toBeUndefined()
  expect(mode()).toBe(1)
  expect(set(1, 1)).toBeUndefined()
  expect(mode()).toBe(3)
  expect(check('246810')).toBeUndefined()
  const reset = { old_login_command_password: '000000', new_login_command_password: '135791' }
  expect(as('ResetLoginCommandPassword', reset).refused).toBe('口令密码错误')
  as('ResetLoginCommandPassword', { ...reset, old_login_command_password: '246810' })
  expect([check('246810'), check('135791')]).toEqual(['口令密码错误', undefined])
})

test('a desktop sign-in can be confirmed once, by the user who scanned it', () => {
  const { ask, login } = start()
  const [administrator, clerk] = [login(mobile, password), login(signIn.clerk.name, signIn.clerk.password)]
  const code = { unique_id: 'desktop-1' }
  const gone = '二维码已失效,请刷新后重新扫描'
  ask('OnScanLoginQRCode', { ...administrator, ...code })
  const approve = (who: object) => ask('ScanAuthorizedLogin', { ...who, ...code, is_login: 1 }).refused
  expect([approve(clerk), approve(administrator), approve(administrator)]).toEqual([gone, undefined, gone])
})

test('the update check uses the environment variables', () => {
  const { ask } = start()
  const check = () => ask('UpdateApp', { version: 2.79 }, 'AppService').VersionInfo
  expect(check()).toMatchObject({ NeedUpdate: 'false' })
  vi.stubEnv('UPDATE_VERSION', '2.8')
  vi.stubEnv('UPDATE_FORCED', '1')
  expect(check()).toMatchObject({ NeedUpdate: 'true', IsForceUpdate: 'true' })
  vi.unstubAllEnvs()
})
