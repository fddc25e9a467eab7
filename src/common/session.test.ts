import { beforeEach, expect, it } from 'vitest'
import { storage } from '@/shell/storage'
import { getBookId, getEncryptKey, getGlobalUserInfo, getPms } from './session'
import { emptyStorage, signIn } from './session.fixture'

beforeEach(emptyStorage)

it('allows nothing without a session', () => {
  expect([getGlobalUserInfo(), getEncryptKey(), getBookId()]).toEqual([null, '', ''])
  expect(getPms('income_list', 'show')).toBe(0)
  storage.set('UserInfo', '')
  expect(getGlobalUserInfo()).toBeNull()
})

it('allows what the permission map contains as 1, as a number or as a text', () => {
  const income_list = { show: 1, add: '1', edit: 0, delete: '0' }
  signIn({}, { RoleValueList: [{ income_list }] })
  const operations = ['show', 'add', 'edit', 'delete', 'audit'] as const
  expect(operations.map((operation) => getPms('income_list', operation))).toEqual([1, 1, 0, 0, 0])
  expect(getPms('payable_list', 'show')).toBe(0)
  for (const RoleValueList of [undefined, '', [], ['']]) {
    signIn({}, { RoleValueList })
    expect(getPms('income_list', 'show')).toBe(0)
  }
})
