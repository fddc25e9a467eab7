import { expect, test, vi } from 'vitest'
import { callService } from '@/common/serviceClient'
import { debtSideCodes } from '@/shared/debts'
import { updateDueDate } from './dueDate'

vi.mock('@/common/serviceClient', () => ({ callService: vi.fn(), silent: {} }))

test.each([
  ['follows the date of the debt', {}, '2026-04-14'],
  [
    'stays if the user enters one while the credit terms are loaded',
    { account_period: '2026-05-01' },
    '2026-05-01',
  ],
  ['stays if the user selects another counterparty meanwhile', { payee_id: 6 }, '2026-03-31'],
])('the due date %s', async (_, changes, expected) => {
  const form = { payee_id: 5, date: '2026-03-15', account_period: '2026-03-31' }
  vi.mocked(callService).mockImplementation(async () => {
    Object.assign(form, changes)
    return { account_period: '2026-04-14' } as never
  })
  await updateDueDate(form, debtSideCodes.receivable)
  expect(form.account_period).toBe(expected)
})
