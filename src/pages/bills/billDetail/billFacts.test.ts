import { expect, test } from 'vitest'
import { deletionText } from './billFacts'
import { detailSides } from './detailSides'

test.each([
  [0, 0, '确定删除吗？'],
  [0, undefined, '确定删除吗？'],
  [0, 1, '确定删除吗？关联应收款将撤回数据!'],
  [1, 1, '确定删除吗？关联应付款将撤回数据!'],
  [1, 2, '确定删除吗？关联账单将撤回数据!'],
  [1, 12, '确定删除吗？关联账单将撤回数据!'],
] as const)(
  'what is asked before a bill of type %i made from a %s is deleted',
  (bill_type, relation_type, text) =>
    expect(deletionText({ relation_type }, detailSides[bill_type])).toBe(text),
)
