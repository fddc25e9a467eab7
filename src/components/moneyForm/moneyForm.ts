import {
  type CachedCategories,
  type CategoryItem,
  cachedCategories,
  fetchCategories,
  isFieldRequired,
  isSponsorRequired,
  companyProfile,
  toCategoryItem,
} from '@/common/companyCache'
import { getTodayStartDate } from '@/common/dates'
import { onFlag } from '@/common/flags'
import type { Check } from '@/components/save/useSave'
import { reactive } from 'vue'
import { unchosen } from '../rows/records'

// What the forms of money have in common: bills, debts and what settles them, advances. Each puts together its own
// rows, out of those in this folder and in `rows/`.

export type Code = number | string

export const noCategory = {
  category_id: 0 as Code,
  category_name: '',
  /** Under which its second level is listed, and whether that has to be chosen. */
  parent_id: 0 as Code,
  have_child: 0 as Code,
  category_id2: 0 as Code,
  category_name2: '',
}
export const noPayee = { ...unchosen('', 'payee', 'payee_project'), have_payee_project: 0 as Code }

/** Fields as nobody has filled them in yet. Pickers write into the form by these names. */
export const emptyMoneyForm = () => ({
  ...noCategory,
  ...noPayee,
  ...unchosen('', 'paytype', 'sponsor', 'project', 'department'),
  date: '',
  is_need_invoice: 0 as Code,
})
export type MoneyForm = ReturnType<typeof emptyMoneyForm>

/** A picked record is there when both its id and its name are. */
export function lacks(record: object, name: string, level = '') {
  const fields = record as Record<string, unknown>
  return !Number(fields[`${name}_id${level}`]) || !fields[`${name}_name${level}`]
}

/** What the book's settings ask of a form, each by itself, for every form has an order of its own. */
export const bookChecks = (form: object) =>
  ({
    handler: [isSponsorRequired() && lacks(form, 'sponsor'), '经手人不能为空'],
    project: [isFieldRequired('project') && lacks(form, 'project'), '请选择关联项目'],
    department: [isFieldRequired('department') && lacks(form, 'department'), '请选择关联部门'],
  }) satisfies Record<string, Check>

/**
 * What a new record starts with, where the user wants it so: today's date, and the usual project. The project of the
 * page that opened the form comes first.
 */
export function usualFields({ p_project_id, p_project_name }: Record<string, string | undefined> = {}) {
  const { is_date_today, project_id, project_name } = companyProfile()
  const given = Number(p_project_id) > 0 && p_project_name
  const project = given
    ? { project_id: Number(p_project_id), project_name: p_project_name }
    : { project_id, project_name }
  return {
    ...(Number(is_date_today) === 1 && { date: getTodayStartDate() }),
    ...(Number(project.project_id) > 0 && project),
  }
}

export const chosenCategory = ({
  value,
  label,
  id = 0,
  have_child = 0,
}: CategoryItem): typeof noCategory => ({
  category_id: value,
  category_name: label,
  parent_id: id,
  have_child,
  category_id2: 0,
  category_name2: '',
})

interface Lists {
  form: MoneyForm
  /** Which categories it is filed under, if any. */
  type?: Exclude<CachedCategories, 'sponsor'>
  /** A new record takes the default category, account and handler where it has none yet. */
  fresh: boolean
  /** The name of the category that is meant for such records, in place of the default one. */
  usual?: string
  /** False: the handler is left open. */
  handler?: boolean
  /** Called with the default account once it has been taken. */
  account?: (paytype_id: Code) => unknown
}

/** The categories to tap, and what else a form of income or expense starts with. */
export function useUsualChoices({ form, type, fresh, usual, handler = true, account }: Lists) {
  const choices = reactive({ categories: type ? cachedCategories(type) : [], complete })

  /** A loaded record names its category; the list knows the rest of it. Whichever comes last calls this. */
  function complete() {
    const found = choices.categories.find(({ value }) => Number(value) === Number(form.category_id))
    if (found) Object.assign(form, { parent_id: found.id, have_child: found.have_child })
  }

  const listOf = async (type: string) => (await fetchCategories(type, { status: 1 })) ?? []
  const isDefault = ({ is_default }: Record<string, any>) => Number(is_default) === 1
  const defaultOf = (rows: Record<string, any>[], held: Code, is = isDefault) =>
    fresh && !Number(held) ? rows.findLast(is) : undefined

  async function listCategories(type: string) {
    const rows = await listOf(type)
    if (rows.length) choices.categories = rows.map(toCategoryItem)
    const meant = usual ? ({ category_name }: Record<string, any>) => category_name === usual : undefined
    const found = defaultOf(rows, form.category_id, meant)
    if (found) Object.assign(form, chosenCategory(toCategoryItem(found)))
    complete()
  }
  if (type) {
    void listCategories(type)
    onFlag(`sync_${type}`, () => listCategories(type))
  }
  void listOf('paytype').then((rows) => {
    const found = defaultOf(rows, form.paytype_id)
    if (!found) return
    Object.assign(form, { paytype_id: found.category_id, paytype_name: found.category_name })
    void account?.(found.category_id)
  })
  if (handler)
    void listOf('sponsor').then((rows) => {
      const found = defaultOf(rows, form.sponsor_id)
      if (found) Object.assign(form, { sponsor_id: found.category_id, sponsor_name: found.category_name })
    })
  return choices
}
