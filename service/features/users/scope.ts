import { type Actions, adminAction } from '../../actions'
import { type Book, type Scope, type ScopeClass, parseList, scopeClasses, user as users } from '../../core'
import { category } from '../../records/basics/categories'
import { employee } from '../../records/basics/staff'
import { tellLog } from '../../records/office/people'

// What of a book's data a sub-account works with. The core keeps everybody to it.

/** What the fields of the page call each class. */
const classes = Object.keys(scopeClasses).map((name) => ({
  name: name as ScopeClass,
  items: `${name}_data`,
  mode: `user_select_data_mode_${{ incometype: 'income', expendituretype: 'expenditure' }[name] ?? name}`,
}))

type Items = NonNullable<Scope['classes'][ScopeClass]>['items']

/** A handler who is of the staff, too, is one to whoever ticks the name, and two to the bills: the tick holds for both. */
function withNamesakes(book: Book, chosen: Items): Items {
  const handlers = book
    .all(category, { where: { category_type: 'sponsor' } })
    .map(({ id, category_name }) => ({ data_id: id, data_name: category_name }))
  const staff = book.all(employee).map(({ id, real_name }) => ({ data_id: id, data_name: real_name }))
  const ids = new Set(chosen.map(({ data_id }) => data_id))
  const namesIn = (items: Items) =>
    new Set(items.filter(({ data_id }) => ids.has(data_id)).map(({ data_name }) => data_name))
  // Two of the staff who share a name stay two, also when the page sends back what has joined one of them.
  const joined = (others: Items, own: Items) => {
    const [names, there] = [namesIn(own), namesIn(others)]
    return others.filter(({ data_name }) => names.has(data_name) && !there.has(data_name))
  }
  return [...chosen, ...joined(handlers, staff), ...joined(staff, handlers)]
}

export const UserService = {
  /** Each form of it carries some of the fields; the others stay. */
  SaveUser_Step5: adminAction((fields, { company, book }) => {
    const { id, scopes } = company.get(users, fields.id)
    const old: Scope = scopes[book.id] ?? {
      classes: {},
      is_restrict_project_data: 0,
      is_restrict_department_data: 0,
    }
    const scope = { ...old, classes: { ...old.classes } }
    for (const { name, items, mode } of classes) {
      const before = old.classes[name] ?? { mode: 1, items: [] }
      const given = fields[items]
      const chosen = parseList(given ?? '', items).map(({ data_id, data_name }) => ({
        data_id: Number(data_id),
        data_name: String(data_name ?? ''),
      }))
      if (given !== undefined || fields[mode] !== undefined)
        scope.classes[name] = {
          mode: fields[mode] === undefined ? before.mode : Number(fields[mode]) === 2 ? 2 : 1,
          items:
            given === undefined ? before.items : name === 'sponsor' ? withNamesakes(book, chosen) : chosen,
        }
    }
    for (const name of ['is_restrict_project_data', 'is_restrict_department_data'] as const)
      if (fields[name] !== undefined) scope[name] = fields[name] === '1' ? 1 : 0
    tellLog(company, id, '修改数据权限')
    company.patch(users, id, { scopes: { ...scopes, [book.id]: scope } })
  }),
} satisfies Actions
