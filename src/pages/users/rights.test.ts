import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { flip, type RightsNode, setAll, useByBook } from './rights'

vi.mock('@/common/serviceClient', () => ({ ask: vi.fn() }))
vi.mock('@/common/flags', () => ({ onFlag: vi.fn() }))

test('an operation taken back takes the mark of its module, and gives none', () => {
  const module: RightsNode = {
    title: '',
    is_checked: 0,
    child: [
      { title: 'a', is_checked: '0' },
      { title: 'b', is_checked: 1 },
    ],
  }
  const [first] = module.child!
  flip(first!, module)
  expect([first!.is_checked, module.is_checked]).toEqual([1, 0])
  setAll(module, true)
  flip(first!, module)
  expect([first!.is_checked, module.is_checked, module.child![1]!.is_checked]).toEqual([0, 0, 1])
})

test('the list on the screen is that of the book named there, whatever reply comes last', async () => {
  const replies = new Map<unknown, (list: string[]) => void>()
  const fetch = vi.fn((book: unknown) => new Promise<string[]>((resolve) => replies.set(book, resolve)))
  const save = vi.fn()
  const rights = useByBook<string[]>({ fetch, save })
  const [a, b] = ['A', 'B'].map((book_name, id) => ({ book_id: id + 1, book_name, is_checked: 1 }))
  void rights.show(a!)
  rights.switchTo(b!)
  expect(save).not.toHaveBeenCalled() // nothing of A was ever shown
  replies.get(1)!(['of A'])
  await nextTick()
  expect(rights.list).toBeUndefined()
  replies.get(2)!(['of B'])
  await nextTick()
  rights.list!.push('changed')
  rights.switchTo(b!)
  expect(save).not.toHaveBeenCalled()
  rights.switchTo(a!)
  expect(save).toHaveBeenCalledWith(2, ['of B', 'changed'])
  expect(rights.list).toEqual(['of A'])
  rights.switchTo(b!)
  expect(rights.list).toEqual(['of B', 'changed'])
  expect(fetch).toHaveBeenCalledTimes(2)
})
