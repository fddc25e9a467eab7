import { customFieldChannels, definitionChannel } from '../../../src/shared/customFields'
import { type Actions, type Context, adminAction, signedInAction } from '../../actions'
import { kinds, moduleOf, refuse } from '../../core'
import { type Attribute, attribute } from '../../records/basics/attributes'
import { type Answers, key, all } from '../../records/basics/answers'

const isAsked = (field: Attribute, channel: number) =>
  customFieldChannels.some((each) => each.channel === channel && field[each.usage] === 1)

/** The answers of a record of whatever kind, of the book or of the company, for those who may see it. */
function answersIn({ book, company, user, hasRight }: Context, id: string | undefined): Answers {
  const [found] = book.query<{ id: number; user_id: number; kind: string; fields: string }>(
    `select id, user_id, kind, fields from records where id = @id and book in (@book, @company)`,
    { id: Number(id) || 0, company: company.id },
  )
  if (!found) return {}
  const fields = JSON.parse(found.fields)
  const module = moduleOf(kinds.get(found.kind)!, fields)
  // A bill that an advance has paid is changed among the advances, too.
  const modules = fields.advance_type
    ? [module, 'prereceivable_list' as const, 'prepayable_list' as const]
    : [module]
  const sees = modules.some((each) => !each || hasRight(`${each}.view`) || hasRight(`${each}.edit`))
  if (!sees && !book.isInvolved(found, user.id)) return {}
  return fields.answers ?? {}
}

export const FinanceService = {
  GetAttributeForm: signedInAction(({ channel_id, channel_id2, data_id }, context) => {
    const asked = [channel_id, channel_id2].map(Number).filter(Boolean)
    const answers = answersIn(context, data_id)
    return {
      AttributeForm: all(context.book)
        .filter((field) => asked.some((channel) => isAsked(field, channel)))
        .map((field) => ({
          field_name: key(field),
          field_title: field.field_title,
          control_type: field.control_type,
          item_option_array: field.item_option
            .split(',')
            .filter(Boolean)
            .map((label) => ({ label, value: label })),
          is_required: field.is_required,
          is_num: field.is_num,
          field_value: answers[key(field)] ?? '',
        })),
    }
  }),

  GetAttributeList: signedInAction(({ channel_id, control_type, keyword }, { book }) => ({
    AttributeList: all(book, keyword)
      .filter((field) => !Number(channel_id) || isAsked(field, Number(channel_id)))
      .filter((field) => !control_type || field.control_type === control_type)
      .map(shown),
  })),

  GetAttributeInfo: signedInAction(({ field_id }, { book }) => ({
    AttributeInfo: shown(book.get(attribute, field_id)),
  })),

  SaveAttribute: adminAction((fields, { book }) => {
    const saved = book.save(attribute, fields, fields.field_id)
    if (!saved.field_title) refuse('请输入属性名称')
    if (Number(fields.field_id) > 0 || customFieldChannels.some(({ usage }) => saved[usage] === 1)) return
    // A new field that is switched on nowhere shows where it was made.
    const here = customFieldChannels.filter(({ channel }) => definitionChannel(channel) === saved.channel_id)
    book.patch(attribute, saved.id, Object.fromEntries(here.map(({ usage }) => [usage, 1])))
  }),

  DeleteAttribute: adminAction(({ field_id }, { book }) => {
    book.remove(attribute, field_id)
  }),
} satisfies Actions

const shown = (field: Attribute) => ({ ...field, field_id: field.id })
