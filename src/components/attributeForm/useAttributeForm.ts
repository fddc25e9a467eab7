import { type MaybeRefOrGetter, reactive, toValue } from 'vue'
import { onReloadFlag } from '@/common/flags'
import { callService, silent } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { openPage } from '@/shell/pages'

/** A custom field with its answer. */
export interface AttributeItem {
  /** Name of the request field for the answer. */
  field_name: string
  field_title: string
  control_type: 'select' | 'single-text'
  item_option_array?: { label: string; value: string | number }[]
  is_required: number | string
  is_num: number | string
  field_value: string
}

export interface AttributeFormOptions {
  /** Channel of the record that is edited, see `customFieldChannels`. */
  channel_id: number
  /** Additional channel: 20 in forms for single dates of a schedule. */
  channel_id2?: number
  /** Id of the record whose answers are loaded: the one that is edited or copied. */
  data_id?: MaybeRefOrGetter<number | string | undefined>
  /** Reloads when the definitions of custom fields have changed. True by default. */
  reloadsOnChange?: boolean
}

type Answer = Pick<AttributeItem, 'field_title' | 'field_value'>

/**
 * Loads the custom fields of a form with their answers. Show them by `<AttributeForm :form="custom" />`, add
 * `custom.findError` to the checks of the save, and put `...custom.requestFields()` after the form's own fields.
 */
export function useAttributeForm({
  channel_id,
  channel_id2,
  data_id,
  reloadsOnChange = true,
}: AttributeFormOptions) {
  let lastRequest = 0
  let isReset = false
  let sourceAnswers: Answer[] = []

  const form = reactive({
    items: [] as AttributeItem[],
    /** Whether the request is done, even if it has failed. */
    isLoaded: false,
    load,
    /** Returns an error message if a required field is empty, otherwise undefined. */
    findError() {
      const item = form.items.find(({ is_required, field_value }) => is_required === 1 && field_value === '')
      return item && `${item.field_title}不能为空`
    },
    /** Returns the answers as request fields. */
    requestFields: () =>
      Object.fromEntries(form.items.map(({ field_name, field_value }) => [field_name, field_value])),
    /**
     * Returns the answers as a list, for a page that continues with the record (`attributeFormData` of `divideBaseData`).
     */
    toKeyValueList: () =>
      form.items.map(({ field_name, field_value }) => ({ key: field_name, value: field_value })),
    /** Copies the answers of the record that this one is made from, into fields with the same title. */
    copyAnswers(attribute_list: Answer[] = []) {
      sourceAnswers = attribute_list
      copySourceAnswers()
    },
    /** Clears the answers for the next record. */
    reset() {
      isReset = true
      sourceAnswers = []
      for (const item of form.items) item.field_value = ''
    },
    /** Opens the page that manages the custom fields of this channel. */
    openDefinitions: () => openPage('incomeAttribute', { channel_id }),
  })

  function copySourceAnswers() {
    for (const { field_title, field_value } of sourceAnswers)
      for (const item of form.items) if (item.field_title === field_title) item.field_value = field_value
  }

  async function load() {
    const request = ++lastRequest
    const id = isReset ? 0 : Number(toValue(data_id)) || 0
    const fields = { channel_id, channel_id2, data_id: id > 0 ? id : undefined }
    const reply = await callService(FinanceServiceUrl, 'GetAttributeForm', fields, silent)
    form.isLoaded = true
    if (!reply || request !== lastRequest) return
    form.items = ((reply.AttributeForm || []) as AttributeItem[]).map((item) => ({
      ...item,
      field_value: String(item.field_value ?? ''),
    }))
    copySourceAnswers()
  }

  void load()
  if (reloadsOnChange) onReloadFlag('sync_income_attribute', load)
  return form
}
export type AttributeForm = ReturnType<typeof useAttributeForm>
