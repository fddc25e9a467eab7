import { customFieldChannels, definitionChannel } from '../../../src/shared/customFields'
import { type Actions, type Context, adminAction, signedInAction } from '../../actions'
import { kinds, moduleOf, refuse } from '../../core'
import { type CustomField, customField } from '../../records/masterData/customFields'
import {
  type CustomFieldValues,
  customFieldKey,
  hasCustomFieldValues,
  listCustomFields,
} from '../../records/masterData/customFieldValues'

/** Returns whether a custom field is shown in the records of a channel. */
const isShownIn = (field: CustomField, channel: number) =>
  customFieldChannels.some(({ channel: code, usage }) => code === channel && field[usage] === 1)

/** Returns the answers of any record of the book or the company. Empty if the user can't see the record. */
function findVisibleAnswers(
  { book, company, user, hasRight }: Context,
  id: string | undefined,
): CustomFieldValues {
  const [found] = book.query<{ kind: string }>('select kind from records where id = @id', {
    id: Number(id) || 0,
  })
  const kind = kinds.get(found?.kind ?? '')
  const options = { includeDeleted: true, withCorrection: true }
  const record = kind && (book.find(kind, id, options) ?? company.find(kind, id, options))
  if (!record) return {}
  const module = moduleOf(kind, record)
  // Bills that were paid from an advance can also be edited in the lists of advances.
  const modulesOfRecord = record.advance_type
    ? [module, 'prereceivable_list' as const, 'prepayable_list' as const]
    : [module]
  const canSee = modulesOfRecord.some((name) => !name || hasRight(`${name}.view`) || hasRight(`${name}.edit`))
  if (!canSee && !book.isInvolved(record, user.id)) return {}
  return (record.answers ?? {}) as CustomFieldValues
}

export const FinanceService = {
  GetAttributeForm: signedInAction(({ channel_id, channel_id2, data_id }, context) => {
    const channels = [channel_id, channel_id2].map(Number).filter(Boolean)
    const answers = findVisibleAnswers(context, data_id)
    return {
      AttributeForm: listCustomFields(context.book)
        .filter((field) => channels.some((channel) => isShownIn(field, channel)))
        .map((field) => ({
          field_name: customFieldKey(field),
          field_title: field.field_title,
          control_type: field.control_type,
          item_option_array: field.item_option
            .split(',')
            .filter(Boolean)
            .map((label) => ({ label, value: label })),
          is_required: field.is_required,
          is_num: field.is_num,
          field_value: answers[customFieldKey(field)] ?? '',
        })),
    }
  }),

  GetAttributeList: signedInAction(({ channel_id, control_type, keyword }, { book }) => ({
    AttributeList: listCustomFields(book, keyword)
      .filter((field) => !Number(channel_id) || isShownIn(field, Number(channel_id)))
      .filter((field) => !control_type || field.control_type === control_type)
      .map(toCustomFieldReply),
  })),

  GetAttributeInfo: signedInAction(({ field_id }, { book }) => ({
    AttributeInfo: toCustomFieldReply(book.get(customField, field_id)),
  })),

  SaveAttribute: adminAction((fields, { book }) => {
    const saved = book.save(customField, fields, fields.field_id)
    if (!saved.field_title) refuse('请输入属性名称')
    if (Number(fields.field_id) > 0 || customFieldChannels.some(({ usage }) => saved[usage] === 1)) return
    // A new field without any usage is shown in the channel where it was created.
    const ownUsages = customFieldChannels.filter(
      ({ channel }) => definitionChannel(channel) === saved.channel_id,
    )
    book.patch(customField, saved.id, Object.fromEntries(ownUsages.map(({ usage }) => [usage, 1])))
  }),

  DeleteAttribute: adminAction(({ field_id }, { book }) => {
    if (hasCustomFieldValues(book, book.get(customField, field_id)))
      refuse('该属性已有填写内容,不能删除。如不再使用,可以取消其使用模块。')
    book.remove(customField, field_id)
  }),
} satisfies Actions

const toCustomFieldReply = (field: CustomField) => ({ ...field, field_id: field.id })
