import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { raiseReloadFlags } from '@/common/flags'
import { type Fields, type Reply, callService } from '@/common/serviceClient'
import { emptyStorage } from '@/common/session.fixture'
import { pageKey, type Page } from '@/shell/pages'
import { type AttributeFormOptions, useAttributeForm } from './useAttributeForm'

vi.mock('@/common/serviceClient', () => ({ callService: vi.fn(), silent: {} }))
beforeEach(emptyStorage)

const item = (field_name: string, field_title: string, is_required = 0, field_value = '') => ({
  field_name,
  field_title,
  control_type: 'single-text',
  is_required,
  field_value,
})

/** Creates a page with the form. The service replies when the test calls `answer`. */
function host(options: Partial<AttributeFormOptions> = {}) {
  const page = { hooks: { show: [] as (() => void)[] } }
  const sent: Fields[] = []
  let reply!: (reply: Reply | null) => void
  vi.mocked(callService).mockImplementation((_, __, fields) => {
    sent.push(fields!)
    return new Promise((resolve) => (reply = resolve))
  })
  const app = createApp({}).provide(pageKey, page as unknown as Page)
  const form = app.runWithContext(() => useAttributeForm({ channel_id: 1, ...options }))
  const answer = async (AttributeForm?: object[]) => {
    reply(AttributeForm ? { ReturnValue: 'true', ReturnMessage: '', AttributeForm } : null)
    await Promise.resolve()
  }
  return { form, sent, answer, show: () => page.hooks.show.forEach((step) => step()) }
}

test('validates and sends the answers, and clears them for the next record', async () => {
  const { form, answer } = host()
  await answer([item('cf_1', '批次', 1, ' '), item('cf_2', '件数', 1), item('cf_3', '产地', 1)])
  expect(form.findError()).toBe('件数不能为空')
  form.items[1]!.field_value = '12.'
  form.items[2]!.field_value = '云南'
  expect(form.findError()).toBeUndefined()
  expect(form.requestFields()).toEqual({ cf_1: ' ', cf_2: '12.', cf_3: '云南' })
  expect(form.toKeyValueList()[1]).toEqual({ key: 'cf_2', value: '12.' })
  form.reset()
  expect(form.requestFields()).toEqual({ cf_1: '', cf_2: '', cf_3: '' })
})

test('copies the answers of a linked record by title, whichever request finishes first', async () => {
  const answers = [
    { field_title: '批次', field_value: 'A' },
    { field_title: '批次', field_value: 'B' },
    { field_title: '别的', field_value: 'C' },
  ]
  for (const linkedFirst of [true, false]) {
    const { form, answer } = host()
    if (linkedFirst) form.copyAnswers(answers)
    await answer([item('cf_1', '批次'), item('cf_2', '产地', 0, '云南')])
    if (!linkedFirst) form.copyAnswers(answers)
    expect(form.requestFields()).toEqual({ cf_1: 'B', cf_2: '云南' })
  }
})

test('changed definitions are reloaded with the answers of the edited record, but without answers for the next one', async () => {
  const { form, sent, answer, show } = host({ channel_id2: 20, data_id: '33' })
  await answer([item('cf_1', '批次', 0, 'A7')])
  show()
  expect(sent).toEqual([{ channel_id: 1, channel_id2: 20, data_id: 33 }])
  raiseReloadFlags('sync_income_attribute')
  show()
  await answer()
  expect(form.requestFields()).toEqual({ cf_1: 'A7' })
  form.reset()
  raiseReloadFlags('sync_income_attribute')
  show()
  expect(sent.map((fields) => fields.data_id)).toEqual([33, 33, undefined])
})
