import { type MaybeRefOrGetter, reactive, toValue } from 'vue'
import { onFlag } from '@/common/flags'
import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { openPage } from '@/shell/pages'

/** One of the company's own fields, with its answer. */
export interface AttributeItem {
  /** The request field that carries the answer. */
  field_name: string
  field_title: string
  control_type: 'select' | 'single-text'
  item_option_array?: { label: string; value: string | number }[]
  is_required: number | string
  is_num: number | string
  field_value: string
}

export interface AttributeFormOptions {
  /** The kind of record that the page edits. */
  channel_id: number
  /** 20 on the forms of a timed task's single dates. */
  channel_id2?: number
  /** The record whose answers the form starts with: the one that is edited, or copied. */
  data_id?: MaybeRefOrGetter<number | string | undefined>
  /** Asks again when the page is shown after somebody changed the definitions. */
  follow?: boolean
}

type Answer = Pick<AttributeItem, 'field_title' | 'field_value'>

/**
 * The company's own fields on an entry page. The page shows `<AttributeForm :form="custom" />`, puts `custom.check`
 * among the checks of its save and `...custom.fields()` after its own fields.
 */
export function useAttributeForm({ channel_id, channel_id2, data_id, follow = true }: AttributeFormOptions) {
  let question = 0
  let emptied = false
  let linked: Answer[] = []

  const form = reactive({
    items: [] as AttributeItem[],
    /** Whether the service has told of them, or can't. */
    asked: false,
    load,
    /** What the first required field without an answer is told; undefined when there is none. */
    check() {
      const item = form.items.find(({ is_required, field_value }) => is_required === 1 && field_value === '')
      return item && `${item.field_title}不能为空`
    },
    /** The answers as fields of the save request. */
    fields: () =>
      Object.fromEntries(form.items.map(({ field_name, field_value }) => [field_name, field_value])),
    /** The answers for a page that goes on with the record: `attributeFormData` of `divideBaseData`. */
    list: () => form.items.map(({ field_name, field_value }) => ({ key: field_name, value: field_value })),
    /** Takes over the answers of the record that this one is made from, where the titles are the same. */
    copy(attribute_list: Answer[] = []) {
      linked = attribute_list
      fill()
    },
    /** Empties the answers for the next record. */
    reset() {
      emptied = true
      linked = []
      for (const item of form.items) item.field_value = ''
    },
    /** Opens the definitions of this kind of record. */
    manage: () => openPage('incomeAttribute', { channel_id }),
  })

  function fill() {
    for (const { field_title, field_value } of linked)
      for (const item of form.items) if (item.field_title === field_title) item.field_value = field_value
  }

  async function load() {
    const mine = ++question
    const id = emptied ? 0 : Number(toValue(data_id)) || 0
    const fields = { channel_id, channel_id2, data_id: id > 0 ? id : undefined }
    const reply = await callService(FinanceServiceUrl, 'GetAttributeForm', fields, {
      refused: 'silent',
      failed: 'silent',
    })
    form.asked = true
    if (!reply || mine !== question) return
    form.items = ((reply.AttributeForm || []) as AttributeItem[]).map((item) => ({
      ...item,
      field_value: String(item.field_value ?? ''),
    }))
    fill()
  }

  void load()
  if (follow) onFlag('sync_income_attribute', load)
  return form
}
export type AttributeForm = ReturnType<typeof useAttributeForm>
