import { scopeModes } from '../../../src/shared/users'
import { type Actions, adminAction } from '../../actions'
import { type Book, type Scope, type ScopeClass, parseList, scopeClasses, user as users } from '../../core'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { logUserChange } from '../../records/office/users'

// Sets which data of a book a user can see (row-level permissions). The core applies them.

/** The request fields of each class of data: the selected items, and whether they are allowed or forbidden. */
const classFields = Object.keys(scopeClasses).map((name) => ({
  name: name as ScopeClass,
  itemsField: `${name}_data`,
  modeField: `user_select_data_mode_${{ incometype: 'income', expendituretype: 'expenditure' }[name] ?? name}`,
}))

type Items = NonNullable<Scope['classes'][ScopeClass]>['items']
const parseItems = (sentItems: string, field: string): Items =>
  parseList(sentItems, field).map(({ data_id, data_name }) => ({
    data_id: Number(data_id),
    data_name: String(data_name ?? ''),
  }))
const parseMode = (sentMode: string) =>
  Number(sentMode) === scopeModes.forbidden ? scopeModes.forbidden : scopeModes.allowed

/**
 * Adds the employees who have the same names as the selected handlers, and the other way round. Such a person has two records,
 * but the picker shows the name once.
 */
function addSameNames(book: Book, selected: Items): Items {
  const handlers = book
    .all(category, { where: { category_type: 'sponsor' } })
    .map(({ id, category_name }) => ({ data_id: id, data_name: category_name }))
  const employees = book.all(employee).map(({ id, real_name }) => ({ data_id: id, data_name: real_name }))
  const selectedIds = new Set(selected.map(({ data_id }) => data_id))
  const selectedNames = (items: Items) =>
    new Set(items.filter(({ data_id }) => selectedIds.has(data_id)).map(({ data_name }) => data_name))
  // If a name is already selected in `list`, no record is added. So of two employees with the same name, only the selected one
  // stays selected.
  const findSameNames = (list: Items, otherList: Items) => {
    const [names, alreadySelected] = [selectedNames(otherList), selectedNames(list)]
    return list.filter(({ data_name }) => names.has(data_name) && !alreadySelected.has(data_name))
  }
  return [...selected, ...findSameNames(handlers, employees), ...findSameNames(employees, handlers)]
}

export const UserService = {
  /** Saves the data permissions of a user in the selected book. Absent fields stay as they were. */
  SaveUser_Step5: adminAction((fields, { company, book }) => {
    const { id, scopes } = company.get(users, fields.id)
    const oldScope: Scope = scopes[book.id] ?? {
      classes: {},
      is_restrict_project_data: 0,
      is_restrict_department_data: 0,
    }
    const scope = { ...oldScope, classes: { ...oldScope.classes } }
    for (const { name, itemsField, modeField } of classFields) {
      const [sentItems, sentMode] = [fields[itemsField], fields[modeField]]
      if (sentItems === undefined && sentMode === undefined) continue
      const newClass = { ...(oldScope.classes[name] ?? { mode: scopeModes.allowed, items: [] }) }
      if (sentMode !== undefined) newClass.mode = parseMode(sentMode)
      if (sentItems !== undefined) {
        // Handlers and employees with the same name are one entry in the picker.
        const selected = parseItems(sentItems, itemsField)
        newClass.items = name === 'sponsor' ? addSameNames(book, selected) : selected
      }
      scope.classes[name] = newClass
    }
    for (const name of ['is_restrict_project_data', 'is_restrict_department_data'] as const)
      if (fields[name] !== undefined) scope[name] = fields[name] === '1' ? 1 : 0
    logUserChange(company, id, '修改数据权限')
    company.patch(users, id, { scopes: { ...scopes, [book.id]: scope } })
  }),
} satisfies Actions
