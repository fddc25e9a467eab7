import { type Rights, type Stored, anything, code, kind, text } from '../../books'

/**
 * A named set of account books with rights in each, which users take as a whole where the company works with roles.
 * A template belongs to no book: its rights, under 0, are only copied from.
 */
export const role = kind(
  'role',
  { role_name: text, remark: text, is_template: code, rights: anything<Record<number, Rights>>({}) },
  {
    title: '角色',
    data: false,
    type: 'is_template',
    required: { role_name: '角色名称不能为空' },
    called: 'role_name',
  },
)
export type Role = Stored<(typeof role)['shape']>
