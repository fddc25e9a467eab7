import { expect, test } from 'vitest'
import { deletionQuestion } from './billDetailRows'
import { billDetailSides } from './billDetailSides'

test.each([
  [0, 0, '确定删除吗？'],
  [0, undefined, '确定删除吗？'],
  [0, 1, '确定删除吗？关联应收款将撤回数据!'],
  [1, 1, '确定删除吗？关联应付款将撤回数据!'],
  [1, 2, '确定删除吗？关联账单将撤回数据!'],
  [1, 12, '确定删除吗？关联账单将撤回数据!'],
] as const)(
  'question before a bill of type %i made from a record of type %s is deleted',
  (bill_type, relation_type, text) =>
    expect(deletionQuestion({ relation_type }, billDetailSides[bill_type])).toBe(text),
)
