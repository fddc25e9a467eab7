import { categoryStatuses } from '@/shared/categoryTypes'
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
import { onReloadFlag } from '@/common/flags'
import type { SaveCheck } from '@/components/save/useSave'
import { reactive } from 'vue'
import { emptyPickerFields } from '../rows/recordPickers'

// Shared by all money forms: bills, debts, settlements and advances. Each form combines the rows of this folder and of
// `rows/`.

/** Id, flag or amount of a form: a number, or the same number as text, as services may send it. */
export type NumericValue = number | string

export const emptyCategory = {
  category_id: 0 as NumericValue,
  category_name: '',
  /** `parent_id` lists the second level of the category. `have_child` is 1 if it has one. */
  parent_id: 0 as NumericValue,
  have_child: 0 as NumericValue,
  category_id2: 0 as NumericValue,
  category_name2: '',
}
export const emptyCounterparty = {
  ...emptyPickerFields('payee', 'payee_project'),
  have_payee_project: 0 as NumericValue,
}

/** Returns the empty fields that the forms of bills, debts and payments have in common. */
export const emptyMoneyForm = () => ({
  ...emptyCategory,
  ...emptyCounterparty,
  ...emptyPickerFields('paytype', 'sponsor', 'project', 'department'),
  date: '',
  is_need_invoice: 0 as NumericValue,
})
export type MoneyForm = ReturnType<typeof emptyMoneyForm>

/**
 * Returns whether the user has selected nothing in a picker of a form: the id or the name is empty.
 *
 *     isReferenceMissing(form, 'project')        // checks project_id and project_name
 *     isReferenceMissing(form, 'category', { level: '2' })  // checks category_id2 and category_name2
 */
export function isReferenceMissing(record: object, name: string, { level = '' } = {}) {
  const fields = record as Record<string, unknown>
  return !Number(fields[`${name}_id${level}`]) || !fields[`${name}_name${level}`]
}

/**
 * Returns the save checks for handler, project and department, by name. Each is a pair `[isMissing, message]`: a field is
 * missing if the book's settings require it and it is empty. Call this function at each save, because `isMissing` doesn't
 * update.
 */
export const requiredFieldChecks = (form: object) =>
  ({
    handler: [isSponsorRequired() && isReferenceMissing(form, 'sponsor'), '经手人不能为空'],
    project: [isFieldRequired('project') && isReferenceMissing(form, 'project'), '请选择关联项目'],
    department: [isFieldRequired('department') && isReferenceMissing(form, 'department'), '请选择关联部门'],
  }) satisfies Record<string, SaveCheck>

/**
 * Returns the fields that are already filled in when the user adds a record. Fields without a default are left out.
 * - `date`: today, if the user's settings say so.
 * - `project_id` and `project_name`: the project in the page's query (`p_project_id` and `p_project_name`), or else the
 *   user's default project.
 */
export function defaultFormFields({ p_project_id, p_project_name }: Record<string, string | undefined> = {}) {
  const { is_date_today, project_id, project_name } = companyProfile()
  const isProjectGiven = Number(p_project_id) > 0 && p_project_name
  const project = isProjectGiven
    ? { project_id: Number(p_project_id), project_name: p_project_name }
    : { project_id, project_name }
  return {
    ...(Number(is_date_today) === 1 && { date: getTodayStartDate() }),
    ...(Number(project.project_id) > 0 && project),
  }
}

/** Converts a category from a list to the category fields of a form. The form's second-level category becomes empty. */
export const toFormCategory = ({
  value,
  label,
  id = 0,
  have_child = 0,
}: CategoryItem): typeof emptyCategory => ({
  category_id: value,
  category_name: label,
  parent_id: id,
  have_child,
  category_id2: 0,
  category_name2: '',
})

interface DefaultsOptions {
  form: MoneyForm
  /** Type of the categories. Absent if the form has none. */
  type?: Exclude<CachedCategories, 'sponsor'>
  /** Whether to fill in the default category, account and handler where they are missing. */
  isNew: boolean
  /** Name of the category to preselect instead of the default one. */
  defaultCategoryName?: string
  /** False: no handler is preselected. */
  hasDefaultHandler?: boolean
  /** Called with the id of the default account when it is filled in. */
  onDefaultAccountSet?: (paytype_id: NumericValue) => unknown
}

/**
 * Loads the categories for the form of a bill, debt or payment. With `isNew`, also fills in the default category, account
 * and handler, unless the form has one already. Returns a reactive object. Don't destructure it, because `categories` is
 * replaced after loading.
 * - `categories`: the options for the category picker.
 * - `fillCategoryDetails()`: adds category fields that stored records don't contain. Call it after a record was loaded.
 */
export function useFormDefaults({
  form,
  type,
  isNew,
  defaultCategoryName,
  hasDefaultHandler = true,
  onDefaultAccountSet,
}: DefaultsOptions) {
  const choices = reactive({
    categories: type ? cachedCategories(type) : [],
    fillCategoryDetails,
  })

  /**
   * Fills in `parent_id` and `have_child` of the selected category, which records don't contain. Runs when the categories or
   * the record are loaded, whichever comes last.
   */
  function fillCategoryDetails() {
    const category = choices.categories.find(({ value }) => Number(value) === Number(form.category_id))
    if (category) Object.assign(form, { parent_id: category.id, have_child: category.have_child })
  }

  const fetchRows = async (type: string) =>
    (await fetchCategories(type, { status: categoryStatuses.shown })) ?? []
  const isDefault = ({ is_default }: Record<string, any>) => Number(is_default) === 1
  /** Returns the default entry, if the form is new and nothing is selected yet. */
  const findDefault = (rows: Record<string, any>[], selectedId: NumericValue, matches = isDefault) =>
    isNew && !Number(selectedId) ? rows.findLast(matches) : undefined

  async function loadCategories(type: string) {
    const rows = await fetchRows(type)
    if (rows.length) choices.categories = rows.map(toCategoryItem)
    const isPreferred = defaultCategoryName
      ? ({ category_name }: Record<string, any>) => category_name === defaultCategoryName
      : undefined
    const category = findDefault(rows, form.category_id, isPreferred)
    if (category) Object.assign(form, toFormCategory(toCategoryItem(category)))
    fillCategoryDetails()
  }
  if (type) {
    void loadCategories(type)
    onReloadFlag(`sync_${type}`, () => loadCategories(type))
  }
  void fetchRows('paytype').then((rows) => {
    const account = findDefault(rows, form.paytype_id)
    if (!account) return
    Object.assign(form, { paytype_id: account.category_id, paytype_name: account.category_name })
    void onDefaultAccountSet?.(account.category_id)
  })
  if (hasDefaultHandler)
    void fetchRows('sponsor').then((rows) => {
      const handler = findDefault(rows, form.sponsor_id)
      if (handler)
        Object.assign(form, { sponsor_id: handler.category_id, sponsor_name: handler.category_name })
    })
  return choices
}
