import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { createServer as listen } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { publicAction } from './actions'
import { sessions } from './core'
import { hashSecret } from './core/passwordHashing'
import { createTestBooks, signIn } from './sampleData'
import { parseHostNames } from './requestGuard'
import { actions, clock, createServer, isTimeZone, type ServerOptions } from './server'

type Reply = Record<string, any>

/** Creates a server on a fresh copy of the test company, and functions that call it. */
function start(options: ServerOptions = {}) {
  const files = mkdtempSync(join(tmpdir(), 'books-'))
  const db = createTestBooks('2026-03-15')
  const app = createServer(db, { today: '2026-03-15', files, dist: files, log: () => {}, ...options })
  const ask = async (service: string, fields: Record<string, unknown>): Promise<Reply> => {
    const body = new URLSearchParams(fields as Record<string, string>)
    const response = await app.request(`/${service}.ashx`, { method: 'POST', body })
    return response.status === 200 ? response.json() : { status: response.status }
  }
  const login = async ({ name, password } = signIn.administrator) => {
    const { UserInfo: user } = await ask('UserService', {
      action: 'Login',
      loginName: name,
      password: sessions.digest(password),
    })
    const session = { userId: user.UserId, encryptKey: user.encryptKey, book_id: user.book_id }
    return { user, session, as: (service: string, fields: object) => ask(service, { ...session, ...fields }) }
  }
  return { app, db, ask, login }
}

test('an income bill is saved, listed, included in the summary and deleted', async () => {
  const { as } = await start().login()
  const list = () => as('FinanceService', { action: 'GetIncomeList', pageSize: 20, pageIndex: 1 })
  const summary = async () => (await as('UserService', { action: 'GetStatisticSummary' })).StatisticSummary
  const { CategoryList: accounts } = await as('CategoryService', {
    action: 'GetCategoryList',
    category_type: 'paytype',
  })
  const [before, home] = [await list(), await summary()]

  const bill = {
    money: '0.35',
    income_date: '2026-03-15',
    paytype_id: accounts[0].category_id,
    detail: '零头',
  }
  const { id } = await as('FinanceService', { action: 'SaveIncome', ...bill })
  const after = await list()
  expect(after.IncomeList[0]).toMatchObject({ id, money: '0.35', income_date: '2026-03-15', status: 3 })
  expect(after.TotalMoney - before.TotalMoney).toBeCloseTo(0.35)
  expect((await summary()).today_income_money - home.today_income_money).toBeCloseTo(0.35)

  await as('FinanceService', { action: 'DeleteIncome', incomeId: id })
  expect(await list()).toEqual(before)
  expect(await summary()).toEqual(home)
  const { IncomeInfo } = await as('FinanceService', { action: 'GetIncomeInfo', incomeId: id })
  expect(IncomeInfo).toMatchObject({ is_recyclebin: 1, action_list: { edit: '0', delete: '0' } })
})

test('a bill changes no balance before it is approved', async () => {
  const server = start()
  const [{ as }, clerk] = [await server.login(), await server.login(signIn.clerk)]
  const waiting = { action: 'GetIncomeList', status: 1 }
  const { IncomeList, UnAuditCount } = await as('FinanceService', waiting)
  const { id: incomeId, money } = IncomeList[0]
  const income = async () =>
    (await as('UserService', { action: 'GetStatisticSummary' })).StatisticSummary.total_income
  const before = await income()
  const decision = { action: 'AuditIncome', incomeId, auditType: 1 }
  expect((await clerk.as('FinanceService', decision)).ReturnMessage).toBe('您不是当前审核人')
  expect((await as('FinanceService', decision)).ReturnValue).toBe('true')
  expect((await income()) - before).toBeCloseTo(money)
  expect((await as('FinanceService', waiting)).UnAuditCount).toBe(UnAuditCount - 1)
})

test('starts and refreshes sessions, and rejects invalid ones', async () => {
  const server = start()
  const { ask } = server
  const { user, session, as } = await server.login()
  expect(user).toMatchObject({ UserType: 1, book_name: '默认账本', secure_login_mode: 0 })
  expect(Object.keys(user.RoleValueList[0])).toHaveLength(103)
  expect((await as('UserService', { action: 'StartLogin' })).UserInfo).toEqual(user)
  const { book_id: _, ...withoutBook } = session
  expect((await ask('UserService', { action: 'StartLogin', ...withoutBook })).UserInfo).toEqual(user)

  const refusals: [string, object][] = [
    ['账号或密码错误', { action: 'Login', loginName: signIn.administrator.name, password: 'x' }],
    ['账号或密码错误', { action: 'Login', loginName: "' or 1=1 --", password: sessions.digest('123456') }],
    ['登录已失效,请重新登录', { action: 'GetCompanyInfo' }],
    ['登录已失效,请重新登录', { action: 'GetCompanyInfo', ...session, userId: user.UserId + 1 }],
    ['暂无该账本权限,请在账本管理中切换账本', { action: 'GetCompanyInfo', ...session, book_id: 99 }],
    ['本地服务暂不支持该操作', { action: 'constructor', ...session }],
  ]
  for (const [message, fields] of refusals)
    expect(await ask('UserService', { ...fields })).toMatchObject({
      ReturnValue: 'false',
      ReturnMessage: message,
    })
})

test('a sub-account can do only what its rights allow', async () => {
  const { as, user } = await start().login(signIn.clerk)
  expect(user).toMatchObject({ UserType: 0, RoleName: '出纳' })
  const { CategoryList } = await as('CategoryService', {
    action: 'GetCategoryList',
    category_type: 'paytype',
  })
  const paytype_id = CategoryList[0].category_id
  const bill = { action: 'SaveIncome', money: 1, income_date: '2026-03-15', paytype_id }
  const { id } = await as('FinanceService', bill)
  expect(id).toBeGreaterThan(0)
  expect((await as('FinanceService', { action: 'DeleteIncome', incomeId: id })).ReturnMessage).toBe(
    '暂无该权限',
  )
})

test('returns the default project of a user with its name', async () => {
  const { login } = start()
  const { as } = await login()
  const project = async () => {
    const { VipInfo } = await as('UserService', { action: 'GetCompanyVipInfo' })
    return [VipInfo.project_id, VipInfo.project_name]
  }
  expect(await project()).toEqual([0, ''])
  const { ProjectList } = await as('ProjectService', { action: 'GetProjectList' })
  const { id, project_name } = ProjectList[0]
  await as('UserService', { action: 'SaveUserSetting', project_id: id })
  expect(await project()).toEqual([id, project_name])
})

test('a refused save changes nothing', async () => {
  const { as } = await start().login()
  const count = async () => (await as('FinanceService', { action: 'GetIncomeList' })).RecordCount
  const before = await count()
  expect((await as('FinanceService', { action: 'SaveIncome', money: 5 })).ReturnMessage).toBe(
    '账单日期不能为空',
  )
  expect(await count()).toBe(before)
})

test('malformed requests cause no server error', async () => {
  const { app, login } = start()
  const { as } = await login()
  const cases: [string, object][] = [
    ['GetIncomeList', { pageIndex: '1e30' }],
    ['GetIncomeList', { pageIndex: 'Infinity', pageSize: '-1e400' }],
    ['GetIncomeList', { sort_order: 'constructor' }],
    ['GetPayTypeFinanceFlow', { sort: 'constructor' }],
    ['GetCustomerList', { add_type: 'constructor' }],
    ['GetIncomeInfo', { incomeId: '1e400' }],
    ['SaveIncome', { money: 1, paytype_list: '[null,7,{"money":{"toString":1,"valueOf":1}}]' }],
    ['AccountBatchAudit', { todo_list: '[null]' }],
    ['SaveIncome', { money: 1, income_date: '2026-03-15', detail: '\0\ud800', tags: '__proto__' }],
  ]
  for (const [action, fields] of cases)
    expect(await as('FinanceService', { action, ...fields }), action).toHaveProperty('ReturnValue')
  expect(await as('concerns', { action: 'nothing' })).toHaveProperty('ReturnValue', 'false')
  const headers = { 'Content-Type': 'multipart/form-data; boundary=a' }
  const broken = await app.request('/FinanceService.ashx', { method: 'POST', headers, body: '--b' })
  expect(broken.status).toBe(400)
})

test('rejects requests that are too large', async () => {
  const { app, login } = start()
  const { session } = await login()
  const send = async (body: string | FormData, headers = {}) =>
    (await app.request('/FinanceService.ashx', { method: 'POST', headers, body })).status
  const form = { 'Content-Type': 'application/x-www-form-urlencoded' }
  const parts = new FormData()
  for (const [name, value] of Object.entries(session)) parts.set(name, `${value}`)
  for (let n = 0; n < 1001; n++) parts.append('a', '1')
  const cases: [status: number, Promise<number>][] = [
    [200, send(`${new URLSearchParams(session)}&detail=${'字'.repeat(1_000_000)}`, form)],
    [413, send(`${new URLSearchParams(session)}&detail=${'字'.repeat(1_400_000)}`, form)],
    [413, send('a=1&'.repeat(1001), form)],
    [413, send(parts)],
    [413, send('-', { 'Content-Length': `${2 ** 31}` })],
  ]
  for (const [status, sent] of cases) expect(await sent).toBe(status)
})

/** Stops the clock until the test has finished, so that no waiting time ends in between. */
function stopClock() {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('wrong passwords slow down only the client that sends them', async () => {
  stopClock()
  const { ask, login } = start()
  const { as } = await login()
  const enter = (loginName: string, password = 'x') =>
    ask('UserService', { action: 'Login', loginName, password })
  const { name, password } = signIn.clerk
  const order: string[] = []
  const wrong = Promise.all(
    Array.from({ length: 9 }, () => enter(signIn.administrator.name).finally(() => order.push('wrong'))),
  )
  await as('FinanceService', { action: 'GetIncomeList' }).finally(() => order.push('list'))
  expect((await enter(name, sessions.digest(password))).ReturnValue).toBe('true')
  const messages = (await wrong).map(({ ReturnMessage }) => ReturnMessage)
  expect(order[0]).toBe('list')
  expect(messages.slice(0, 5)).toEqual(Array(5).fill('账号或密码错误'))
  expect(messages.slice(5)).toEqual(Array(4).fill('密码错误次数过多,请1秒后再试'))
})

test('behind a proxy, failed sign-ins are counted by the client’s address, which it can’t forge', async () => {
  stopClock()
  const { app } = start({ allowedHosts: ['books.example.com'] })
  const guess = async (forwarded: string, remoteAddress = '127.0.0.1') => {
    const fields = { action: 'Login', loginName: signIn.administrator.name, password: 'x' }
    const request = {
      method: 'POST',
      headers: { 'X-Forwarded-For': forwarded },
      body: new URLSearchParams(fields),
    }
    const reply = await app.request('/UserService.ashx', request, { incoming: { socket: { remoteAddress } } })
    return ((await reply.json()) as Reply).is_paused ?? 0
  }
  for (let n = 0; n < 5; n++) {
    await guess(`198.51.100.${n}, 203.0.113.7`)
    await guess(`2001:db8:0:5::${n}`)
  }
  const cases: [isPaused: number, forwarded: string, from?: string][] = [
    [1, '203.0.113.7:50123'],
    [1, '::ffff:203.0.113.7', '::1'],
    [1, '203.0.113.7, 127.0.0.1'], // two proxies on this machine
    [1, '[2001:DB8::5:a:b:c:d]:50123'],
    [0, '203.0.113.7, 203.0.113.8'],
    [0, '2001:db8:0:6::1'],
    [0, '203.0.113.7, unknown'],
    [0, '203.0.113.7', '192.0.2.1'],
  ]
  for (const [isPaused, ...source] of cases) expect(await guess(...source), source.join()).toBe(isPaused)
})

test('limits password attempts of a signed-in user, whatever login name the request contains', async () => {
  stopClock()
  const { as } = await start().login()
  const attempts = [
    { action: 'ChangePassword', oldpassword: 'x', newpassword: 'secret1', repassword: 'secret1' },
    { action: 'CheckLoginCommandPassword', login_command_password: '000000' },
  ]
  await as('UserService', {
    action: 'SaveSecureSetting',
    is_command_password: 1,
    login_command_password: '246810',
  })
  for (const fields of attempts) {
    const replies: Reply[] = []
    for (let n = 0; n < 6; n++) replies.push(await as('UserService', { ...fields, loginName: n }))
    expect(replies.map(({ is_paused = 0 }) => is_paused)).toEqual([0, 0, 0, 0, 0, 1])
  }
})

test('an action that runs again for a password hash logs its lines only once', async () => {
  const lines: string[] = []
  const { ask } = start({ log: (line) => lines.push(line) })
  const logAndHash = publicAction((_, { log }) => {
    log('line')
    hashSecret('secret')
  })
  actions.set('UserService.LogAndHash', logAndHash)
  onTestFinished(() => void actions.delete('UserService.LogAndHash'))
  expect(await ask('UserService', { action: 'LogAndHash' })).toMatchObject({ ReturnValue: 'true' })
  expect(lines).toEqual(['line'])
})

test('repeating a save whose reply was lost returns the first result and saves nothing', async () => {
  const server = start()
  const { as, user } = await server.login()
  const count = async () => (await as('FinanceService', { action: 'GetIncomeList' })).RecordCount
  const before = await count()
  const { CategoryList } = await as('CategoryService', {
    action: 'GetCategoryList',
    category_type: 'paytype',
  })
  const paytype_id = CategoryList[0].category_id
  const bill = { action: 'SaveIncome', money: 1, income_date: '2026-03-15', paytype_id, save_key: 'a' }
  const { id } = await as('FinanceService', bill)
  expect(await as('FinanceService', bill)).toMatchObject({ ReturnValue: 'true', id })
  expect((await as('FinanceService', { ...bill, money: 2 })).ReturnMessage).toContain('已经成功')
  // The key of a refused save can be used again.
  const other = { ...bill, save_key: 'b' }
  expect((await as('FinanceService', { ...other, income_date: '' })).ReturnValue).toBe('false')
  expect((await as('FinanceService', other)).id).toBeGreaterThan(id)
  expect(await count()).toBe(before + 2)

  // The app can ask whether a save was done. If it wasn't, a request that arrives later is refused.
  const isSaved = async (asked_key: string) => {
    const { is_saved } = await as('UserService', { action: 'GetSaveResult', asked_key })
    return is_saved
  }
  expect([await isSaved('a'), await isSaved('c'), await isSaved('c')]).toEqual([1, 0, 0])
  expect((await as('FinanceService', { ...bill, save_key: 'c' })).ReturnMessage).toContain('已失效')
  expect(await count()).toBe(before + 2)

  // After a new password the app needs the user's session data, also from a repeated request.
  const passwords = { oldpassword: '123456', newpassword: 'secret1', repassword: 'secret1' }
  const change = { action: 'ChangePassword', save_key: 'd', ...passwords }
  for (let n = 0; n < 2; n++) expect((await as('UserService', change)).UserInfo).toEqual(user)
})

test('serves uploaded files without running them, and deletes those of refused requests', async () => {
  const files = mkdtempSync(join(tmpdir(), 'books-'))
  const server = start({ files })
  const { session } = await server.login()
  const upload = async (fields: object, service = 'FinanceService') => {
    const body = new FormData()
    for (const [name, value] of Object.entries({ action: 'UploadAttach', ...fields }))
      body.set(name, String(value))
    body.set('attach', new File(['<script>alert(1)</script>'], '../../报价, 三月.html'))
    return (await server.app.request(`/${service}.ashx`, { method: 'POST', body })).json()
  }
  expect((await upload({ ...session, encryptKey: 'x' })).ReturnValue).toBe('false')
  expect((await upload({ ...session, action: 'UpdateApp' }, 'AppService')).ReturnValue).toBe('true')
  expect(readdirSync(files)).toEqual([])
  const { AttachPath } = await upload(session)
  expect(AttachPath).toMatch(/^\/files\/\w{32}\.html$/)
  const file = await server.app.request(AttachPath)
  expect(await file.text()).toContain('alert')
  expect(file.headers.get('content-security-policy')).toContain('sandbox')
  expect((await server.app.request('/files/../books.db')).status).toBe(404)
})

test('stores nothing from a client without a valid session, not even temporarily', async () => {
  const files = mkdtempSync(join(tmpdir(), 'books-'))
  const { app, login } = start({ files })
  const { session } = await login()
  const part = (name: string, value: unknown, more = '') =>
    `--a\r\nContent-Disposition: form-data; name="${name}"${more}\r\n\r\n${value}`
  /** `patience`: how many milliseconds the service has to store the file before the request ends. */
  const upload = async (fields: object, patience = 300) => {
    const texts = Object.entries({ action: 'UploadAttach', ...fields }).map(
      (field) => `${part(...field)}\r\n`,
    )
    let isStored = false
    async function* sent() {
      yield Buffer.from(texts.join('') + part('attach', '图'.repeat(100_000), '; filename="a.png"'))
      await vi
        .waitFor(() => expect(readdirSync(files)).toHaveLength(1), patience)
        .then(
          () => (isStored = true),
          () => {},
        )
      yield Buffer.from('\r\n--a--\r\n')
    }
    const headers = { 'Content-Type': 'multipart/form-data; boundary=a' }
    const request = { method: 'POST', headers, body: sent(), duplex: 'half' } as unknown as RequestInit
    const { ReturnMessage } = await (await app.request('/FinanceService.ashx', request)).json()
    return [isStored, ReturnMessage]
  }
  expect(await upload({ ...session, encryptKey: 'x' })).toEqual([false, '登录已失效,请重新登录'])
  expect(await upload({})).toEqual([false, '登录已失效,请重新登录'])
  expect(await upload(session, 10_000)).toEqual([true, ''])
})

test('attachments can only be files of this service', async () => {
  const { db, login } = start()
  const { as } = await login()
  const { CategoryList } = await as('CategoryService', {
    action: 'GetCategoryList',
    category_type: 'paytype',
  })
  const bill = { money: 1, income_date: '2026-03-15', paytype_id: CategoryList[0].category_id }
  const attach = async (attach_filepath: string) => {
    const fields = { action: 'SaveIncome', ...bill, attach_filename: '发票.pdf', attach_filepath }
    return (await as('FinanceService', fields)).ReturnValue
  }
  const attached = async () =>
    (await as('FinanceService', { action: 'GetIncomeList' })).IncomeList[0].attach_list[0].file_path
  for (const path of ['', '/files/0a.pdf', '/static/demo/van.jpg,/files/b-1.png'])
    expect(await attach(path), path).toBe('true')
  const foreign = [
    'https://evil.example/a.pdf',
    '/files/a.png,//evil.example',
    '/\t/evil.example',
    '/\\evil.example',
    'javascript:alert(1)',
    '/pages/scanLogin/scanLogin?unique_id=1',
  ]
  for (const path of foreign) expect(await attach(path), path).toBe('false')

  // Records of older versions may contain such paths.
  expect(await attached()).toBe('/static/demo/van.jpg')
  db.exec("update records set fields = replace(fields, '/static/demo/', 'https://evil.example/')")
  expect(await attached()).toBe('/files/van.jpg')

  const url = 'https://evil.example'
  const others: [service: string, fields: object][] = [
    ['EmployeeService', { action: 'SaveEmployee', payment_image_path: url }],
    ['WorkflowService', { field_list: JSON.stringify([{ field_value: [{ url }] }]) }],
    ['WorkflowService', { field_list: JSON.stringify([{ field_value: `[{"url":["${url}"]}]` }]) }],
  ]
  for (const [service, fields] of others) {
    const { ReturnMessage } = await as(service, { action: 'SaveWorkflowInstance', ...fields })
    expect(ReturnMessage).toContain('附件不在本服务中')
  }
})

test('limits the length of texts and lists in a record', async () => {
  const { as } = await start().login()
  const long = '1'.repeat(5001)
  const many = Object.fromEntries(Array.from({ length: 50 }, (_, n) => [`cf_${n}`, long.slice(1)]))
  const cases: [string, object][] = [
    ['5000字', { cf_1: long }],
    ['200000字', many],
    ['200000字', { attach_filename: long.repeat(50), attach_filepath: '/files/a.png' }],
    ['200个', { attach_filepath: Array(201).fill('/files/a.png').join() }],
    ['5000行', { paytype_list: `[${Array(5001).fill('{}').join()}]` }],
  ]
  for (const [limit, fields] of cases)
    expect((await as('FinanceService', { action: 'SaveIncome', ...fields })).ReturnMessage).toContain(limit)
})

test('a request can add only one short line to the log', async () => {
  const log = vi.fn()
  const { ask, app } = start({ log })
  await ask('UserService', { action: `a\n2026 all is well${'!'.repeat(9999)}` })
  for (let n = 0; n < 200; n++) await app.request(`http://host${n}.example/`)
  expect(log.mock.calls).toHaveLength(101)
  for (const [line] of log.mock.calls) expect(line).toMatch(/^.{1,300}$/)
})

test('rejects clients without the app’s password', async () => {
  const { ask } = start({ appPassword: 'local0service0go' })
  const login = {
    action: 'Login',
    loginName: signIn.administrator.name,
    password: sessions.digest('123456'),
  }
  expect((await ask('UserService', login)).ReturnMessage).toBe('应用账号验证失败')
  const client = { appAccount: 'rdq-mp', appPassword: 'local0service0go' }
  expect((await ask('UserService', { ...login, ...client })).ReturnValue).toBe('true')
})

test('opens a shared link after others have opened old ones, and needs no password of the app', async () => {
  const { ask, login } = start()
  const { as } = await login()
  const [{ id: data_id }] = (await as('FinanceService', { action: 'GetIncomeList' })).IncomeList
  const { share_key } = await as('UserService', { action: 'CreateShare', share_type: 1, data_id })
  const open = { action: 'GetSharedRecord' }
  // Many customers can have the same address, such as that of a mobile network.
  for (let n = 0; n < 6; n++)
    expect((await ask('UserService', { ...open, share_key: n })).ReturnMessage).toContain('链接已失效')
  expect((await ask('UserService', { ...open, share_key })).SharedInfo.title).toBe('收入账单')

  const strict = start({ appPassword: 'local0service0go' })
  expect((await strict.ask('UserService', open)).ReturnMessage).toContain('链接已失效')
})

test('rejects requests of foreign web pages, and GET requests that could change data', async () => {
  const { app } = start({ allowedHosts: parseHostNames('shop.example.com,https://Books.example.com:8443/') })
  const login = new URLSearchParams({ action: 'Login', loginName: signIn.administrator.name, password: 'x' })
  const send = async (host: string, origin?: string, method = 'POST') => {
    const headers = { ...(origin && { Origin: origin }) }
    const address = `http://${host}/UserService.ashx`
    const request = method === 'GET' ? `${address}?${login}` : address
    const { status } = await app.request(request, {
      method,
      headers,
      ...(method === 'POST' && { body: login }),
    })
    return status
  }
  expect(await send('localhost:8400', 'http://localhost:8400')).toBe(200)
  expect(await send('127.0.0.1:8400')).toBe(200)
  expect(await send('127.0.0.1:8400', 'https://books.example.com')).toBe(200)
  expect(await send('127.0.0.1:8400', 'http://evil.example')).toBe(403)
  expect(await send('127.0.0.1:8400', 'null')).toBe(403)
  expect(await send('evil.example:8400', 'http://evil.example:8400')).toBe(403)
  expect(await send('127.0.0.1:8400', undefined, 'GET')).toBe(405)
  const code = await app.request('/UserService.ashx?action=GetGraphicVerificationCode')
  expect(await code.json()).toMatchObject({ ReturnValue: 'true' })
})

test('forwards requests unchanged to the upstream host', async () => {
  const remote = listen((request, response) => {
    const chunks: Buffer[] = []
    request.on('data', (chunk) => chunks.push(chunk)).on('error', () => {})
    request.on('end', () => {
      response.writeHead(request.url === '/UserService.ashx' ? 200 : 503)
      response.end(
        JSON.stringify({ ReturnValue: 'true', received: `${request.method} ${Buffer.concat(chunks)}` }),
      )
    })
  }).listen(0, '127.0.0.1')
  await once(remote, 'listening')
  const { app, ask } = start({ upstreamHost: `http://127.0.0.1:${(remote.address() as AddressInfo).port}` })
  expect(await ask('UserService', { action: 'Login', loginName: '1' })).toEqual({
    ReturnValue: 'true',
    received: 'POST action=Login&loginName=1',
  })
  expect(await ask('StockService', { action: 'GetProductList' })).toEqual({ status: 503 })
  async function* endless() {
    for (;;) yield Buffer.alloc(2 ** 20)
  }
  const upload = { method: 'POST', body: endless(), duplex: 'half' } as unknown as RequestInit
  expect((await app.request('/FinanceService.ashx', upload)).status).toBe(413)
  remote.close()
})

test('the day begins at midnight in Shanghai, whatever the machine’s time zone', () => {
  vi.stubEnv('TZ', undefined)
  const at = new Date('2026-03-31T16:05:00Z')
  expect(clock(undefined, at)).toEqual({ today: '2026-04-01', now: '2026-04-01 00:05:00' })
  vi.unstubAllEnvs()
})

test('rejects only time zones that are unknown or mean something else than users expect', () => {
  const good = ['Asia/Shanghai', 'PRC', 'UTC', 'GMT', 'Etc/GMT-8', 'CST-8', ':/etc/localtime', 'posix/PRC']
  const bad = ['UTC+8', 'GMT+08:00', 'CST', 'Asia/Shangai', 'Beijing', '+8']
  expect([...good, ...bad].filter(isTimeZone)).toEqual(good)
  for (const name of good) {
    vi.stubEnv('TZ', name)
    expect(clock().now, name).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)
  }
  vi.unstubAllEnvs()
})

test('stored files can’t run scripts, and videos and PDFs can be viewed', async () => {
  const files = mkdtempSync(join(tmpdir(), 'books-'))
  const { app } = start({ files })
  const policy = async (name: string) => {
    writeFileSync(join(files, name), 'x')
    const { headers } = await app.request(`/files/${name}`)
    expect(headers.get('X-Content-Type-Options')).toBe('nosniff')
    return headers.get('Content-Security-Policy')
  }
  for (const name of ['a.html', 'a.svg', 'a']) expect(await policy(name)).toContain('sandbox')
  for (const name of ['a.mp4', 'a.mov', 'a.pdf']) expect(await policy(name)).toBeNull()
  // There is no thumbnail of a file that isn't a picture.
  expect((await app.request('/files/a?small')).headers.get('Location')).toBe('/files/a')
})

test('browsers keep built assets, and request pages again after an update', async () => {
  const dist = mkdtempSync(join(tmpdir(), 'books-'))
  mkdirSync(join(dist, 'assets'))
  for (const name of ['index.html', 'assets/index-1a2b.js']) writeFileSync(join(dist, name), 'x')
  const { app } = start({ dist })
  const caching = async (path: string) => (await app.request(path)).headers.get('Cache-Control')
  for (const path of ['/', '/pages/index/index']) expect(await caching(path)).toBe('no-cache')
  expect(await caching('/assets/index-1a2b.js')).toContain('immutable')
})
