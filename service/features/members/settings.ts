import { type Actions, actionWithRight, addOrEditRight } from '../../actions'
import { allowedActions } from '../../core'
import { memberLevel, getPointsRules, savePointsRules } from '../../records/members/members'

// Service actions for member levels and for the rules of points.

export const MemberService = {
  GetMemberLevelList: actionWithRight(
    ['level_list.show', 'member_list.add', 'member_list.edit'],
    (page, { book }) => {
      const { rows, count } = book.list(memberLevel, { order: 'sort_id', page })
      return { MemberLevelList: rows, RecordCount: count }
    },
  ),

  GetMemberLevelInfo: actionWithRight(
    ['level_list.view', 'level_list.edit'],
    ({ level_id }, { book, hasRight }) => {
      const level = book.get(memberLevel, level_id)
      return {
        MemberLevelInfo: { ...level, action_list: allowedActions(book, memberLevel, level, hasRight) },
      }
    },
  ),

  SaveMemberLevel: actionWithRight(
    addOrEditRight('level_list', 'level_id'),
    ({ level_id, ...fields }, { book }) => ({
      id: book.save(memberLevel, fields, level_id).id,
    }),
  ),

  DeleteMemberLevel: actionWithRight('level_list.delete', ({ level_id }, { book }) => {
    book.remove(memberLevel, level_id)
  }),

  /** Users who enter member orders need the rules, too: they show what points are worth. */
  GetMemberSetting: actionWithRight(
    ['member_setting.show', 'member_sale_list.edit', 'member_sale_list.add'],
    (_, { book }) => ({
      SettingInfo: getPointsRules(book),
    }),
  ),

  SaveMemberSetting: actionWithRight(
    'member_setting.edit',
    (fields, { book }) => void savePointsRules(book, fields),
  ),
} satisfies Actions
