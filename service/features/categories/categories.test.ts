import { expect, test } from 'vitest'
import type { ModuleKey, Operation } from '../../../src/shared/rights'
import type { Actions, Context } from '../../actions'
import { CategoryService } from './categories'
import { Book, type RequestFields, type Rights, allRights, rightsFor, openDatabase, user } from '../../core'
import { account } from '../../records/masterData/accounts'
import { type Category, category } from '../../records/masterData/categories'
import { type Ask, openCompany } from '../../testing'
import { userBookDefaults, getUserBookDefaults } from '../../records/masterData/userBookDefaults'
import { expenditure, income } from '../../records/money/bills'
import { counterparty } from '../../records/masterData/counterparties'

const actions: Actions = CategoryService
const actor = { user: { id: 1, name: '林青' }, now: '2026-03-18 09:00:00' }

function open(rights: Rights = allRights) {
  const db = openDatabase()
  const [book, company] = [new Book(db, 7, { ...actor }), new Book(db, 3, actor)]
  const person = company.save(user, { user_name: 'a' })
  const hasRight: Context['hasRight'] = (right) => {
    const [module, operation] = right.split('.') as [ModuleKey, Operation]
    return rights[module]?.[operation] === 1
  }
  const context = { book, company, user: person, hasRight } as Context
  const ask = (action: string, category_type: string, fields: RequestFields = {}): any =>
    actions[action]!({ category_type, ...fields }, context)
  const list = (type: string, fields?: RequestFields) =>
    ask('GetCategoryList', type, fields).CategoryList as any[]
  const add = (type: string, category_name: string, parent?: { id: number }) => {
    const level = parent && { parent_id: String(parent.id) }
    ask('SaveCategory', type, { category_id: '0', category_name, sort_id: '', ...level })
    return list(type, level).find((each) => each.category_name === category_name)!
  }
  return { book, ask, list, add }
}

const categoryNamesOf = (book: Book, id: number) => {
  const { category_name, category_name2 } = book.get(income, id)
  return [category_name, category_name2]
}
const categoryFields = (first: any, second?: any) => ({
  category_id: first.category_id,
  category_name: first.category_name,
  category_id2: second?.category_id,
  category_name2: second?.category_name,
})

test('categories are listed by level, in their order', () => {
  const { ask, list, add } = open()
  const sales = add('incometype', '销售')
  ask('SaveCategory', 'incometype', { category_name: '服务', sort_id: '1' })
  add('incometype', '批发', sales)

  expect(list('incometype')).toMatchObject([
    { category_name: '服务', sort_id: 1, have_child: 0 },
    { category_name: '销售', sort_id: 99, have_child: 1 },
  ])
  expect(list('incometype', { keyword: '销', status: '1' })).toMatchObject([{ have_child: 1 }])
  expect(list('incometype', { parent_id: `${sales.id}` })).toMatchObject([{ category_name: '批发' }])
  expect(() => add('incometype', '零售', { id: 1 })).toThrow('一级分类不存在')
  const [second] = list('incometype', { parent_id: `${sales.id}` })
  expect(() => add('incometype', '零售', second)).toThrow('一级分类不存在')
  expect(() => ask('DeleteCategory', 'incometype', { category_id: sales.category_id })).toThrow('二级分类')
})

test("a system category can't be renamed or deleted", () => {
  const { book, ask, list } = open()
  const { id } = book.save(category, { category_type: 'customertype', category_name: '客户', is_sys: 1 })
  ask('SaveCategory', 'customertype', { category_id: `${id}`, category_name: '买家', sort_id: '5' })
  expect(list('customertype')).toMatchObject([{ category_name: '客户', sort_id: 5 }])
  expect(() => ask('DeleteCategory', 'customertype', { category_id: `${id}` })).toThrow('不能删除')
})

test('renaming a category updates its records, but no amounts that equal its id', () => {
  const { book, ask, add } = open()
  const [group, type] = [add('customergroup', '普通'), add('incometype', '杂项')]
  const money = group.category_id
  const party = book.save(counterparty, { customer_name: '甲', ...categoryFields(group) })
  const bill = book.save(income, { category_id: type.category_id, money, date: '2026-03-18' })
  ask('SaveCategory', 'customergroup', { category_id: `${money}`, category_name: '一般' })
  expect(book.get(counterparty, party.id).category_name).toBe('一般')
  expect(book.get(income, bill.id)).toMatchObject({ money, category_name: '杂项' })
})

test('merging moves all records to the target category', () => {
  const { book, ask, list, add } = open()
  const [a, b] = [add('incometype', 'A'), add('incometype', 'B')]
  const [a1, a2, b1] = [add('incometype', 'A1', a), add('incometype', 'A2', a), add('incometype', 'B1', b)]
  const bills = [categoryFields(a), categoryFields(a, a1), categoryFields(a, a2)].map(
    (place) => book.save(income, { date: '2026-03-18', ...place }).id,
  )
  const split = book.save(income, {
    date: '2026-03-18',
    paytype_list: [{ ...categoryFields(a, a2), money: 5 }] as any[],
  })
  book.remove(income, bills[0])
  book.save(userBookDefaults, { income_category_id: a.category_id })
  const merge = (from: any, to: any) =>
    ask('MergeCategory', 'incometype', {
      category_id: `${from.category_id}`,
      to_category_id: `${to.category_id}`,
    })

  expect(() => merge(a, a)).toThrow('不能与目标分类一致')
  expect(() => merge(a, a1)).toThrow('不能与目标分类一致')
  merge(a2, b1) // a second-level category into that of another parent
  expect(categoryNamesOf(book, bills[2]!)).toEqual(['B', 'B1'])
  expect(book.get(income, split.id).paytype_list[0]).toMatchObject(categoryFields(b, b1))

  merge(a, b1) // a first-level category into a second-level one; its own second level moves along
  expect(categoryNamesOf(book, bills[1]!)).toEqual(['B', 'A1'])
  expect(book.get(income, bills[0]!, { includeDeleted: true })).toMatchObject(categoryFields(b, b1))
  expect(getUserBookDefaults(book, actor.user.id).income_category_id).toBe(b.category_id)
  expect(list('incometype').map((each) => each.category_name)).toEqual(['B'])
  expect(list('incometype', { parent_id: b.id }).map((each) => each.category_name)).toEqual(['A1', 'B1'])

  merge(b1, b) // into its own parent
  expect(book.get(income, bills[0]!, { includeDeleted: true })).toMatchObject({
    category_name: 'B',
    category_id2: 0,
  })

  // The category was renamed since the page was loaded.
  const c = add('incometype', 'C')
  book.actor.seenRevisions = new Map([[b.category_id, 9]])
  expect(() => merge(b, c)).toThrow('该数据已被修改')
})

test('moving puts a category and its records on the second level', () => {
  const { book, ask, list, add } = open()
  const [rent, office, tea] = ['房租', '办公', '茶水'].map((name) => add('expendituretype', name))
  const bill = book.save(expenditure, { date: '2026-03-18', ...categoryFields(tea) })
  const move = (from: any, to: any) =>
    ask('MoveCategory', 'expendituretype', {
      category_id: `${from.category_id}`,
      to_category_id: `${to.category_id}`,
    })

  move(tea, office)
  expect(book.get(expenditure, bill.id)).toMatchObject(categoryFields(office, tea))
  // The form in the page below still sends the first level.
  ask('SaveCategory', 'expendituretype', {
    category_id: `${tea.category_id}`,
    category_name: '茶点',
    parent_id: '0',
  })
  expect(book.get(expenditure, bill.id).category_name2).toBe('茶点')
  expect(list('expendituretype')).toHaveLength(2)
  expect(() => move(office, rent)).toThrow('该分类下有二级分类')
  expect(() => move(rent, tea)).toThrow('只能移动到一级分类下')
})

test('users who enter bills can add categories, but not edit them', () => {
  const { ask, add } = open({ income_list: { add: 1 } })
  const { category_id } = add('incometype', '杂项')
  const info = ask('GetCategoryInfo', 'incometype', { category_id: `${category_id}` }).CategoryInfo
  expect(info.action_list).toMatchObject({ delete: '0', edit: '0', merge: '0', move: '0' })
  for (const action of ['SaveCategory', 'DeleteCategory', 'MergeCategory', 'MoveCategory'])
    expect(() => ask(action, 'incometype', { category_id: `${category_id}` })).toThrow('暂无该权限')
  expect(() => add('expendituretype', '杂项')).toThrow('暂无该权限')
  // The same action deletes accounts.
  const clerk = openCompany().addUser({ income_list: { add: 1 } })
  const deleteAccount = () => clerk.ask('CategoryService.DeleteCategory', { category_type: 'paytype' })
  expect(deleteAccount).toThrow('暂无该权限')
})

test('a category reserved for its creator offers no actions to others', () => {
  const { ask, addUser, book } = openCompany()
  ask('UserService.SaveCompanyInfo', { other_module_modify_only_self: 1 })
  const clerk = addUser(rightsFor(['incometype_category_list'])).ask
  const named = { category_type: 'incometype', category_name: '杂项' }
  const [mine, theirs] = [clerk, ask].map((asks) => {
    asks('CategoryService.SaveCategory', named)
    return { category_type: 'incometype', category_id: book.all(category, { limit: 1 })[0]!.id }
  })
  const offered = (which: object) =>
    Object.values(clerk('CategoryService.GetCategoryInfo', which).CategoryInfo.action_list).join('')
  expect([offered(mine!), offered(theirs!)]).toEqual(['11111', '00001'])
  const to_category_id = mine!.category_id
  for (const action of ['SaveCategory', 'DeleteCategory', 'MergeCategory', 'MoveCategory'])
    expect(() => clerk(`CategoryService.${action}`, { ...theirs, to_category_id }), action).toThrow(
      '只有录入人和管理员',
    )
})

test("merging includes records that the user can't see, and updates users who are restricted to the category", () => {
  const { ask, addUser, book, company } = openCompany()
  const add = (category_type: string, category_name: string, branch_id = book.nextId(), parent_id = 0) =>
    book.save(category, { category_type, category_name, branch_id, parent_id })
  const [from, to, other] = ['旧', '新', '别的'].map((name) => add('incometype', name)) as [
    Category,
    Category,
    Category,
  ]
  const hidden = book.save(account, { paytype_name: '账外' }).id
  const bill = book.save(income, { date: '2026-03-10', money: 5, paytype_id: hidden, category_id: from.id })
  const clerk = addUser(allRights)
  const limit = (scope: object) =>
    company.patch(user, clerk.id, {
      scopes: { [book.id]: { classes: scope, is_restrict_project_data: 0, is_restrict_department_data: 0 } },
    })
  const only = ({ id }: { id: number }) => ({ mode: 1, items: [{ data_id: id, data_name: '' }] })
  limit({ paytype: { ...only({ id: hidden }), mode: 2 } })
  const merge = (who: Ask, to_category_id: number, category_id = from.id) =>
    who('CategoryService.MergeCategory', { category_type: 'incometype', category_id, to_category_id })
  merge(clerk.ask, to.id)
  expect(book.get(income, bill.id).category_id).toBe(to.id)

  limit({ incometype: only(to) })
  merge(ask, other.id, to.id)
  const names = clerk.ask('CategoryService.GetCategoryList', { category_type: 'incometype' }).CategoryList
  expect(names.map(({ category_name }: any) => category_name)).toEqual(['别的'])

  const child = add('incometype', '别的之下', book.nextId(), other.branch_id)
  limit({ incometype: { ...only(child), mode: 2 } })
  const gone = { category_type: 'incometype', category_id: other.id }
  expect(() => clerk.ask('CategoryService.DeleteCategory', gone)).toThrow('请先删除该分类下的二级分类')
})
