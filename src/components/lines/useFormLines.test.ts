import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createSSRApp, reactive } from 'vue'
import { emptyStorage } from '@/common/session.fixture'
import { pageKey, type Page, pageStack } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { LinesStorageKey, LinesMemoryKey } from '@/shared/comeTypes'
import type { GoodsLine } from './mergeLines'
import { getFormLines, setFormLines, useFormLines } from './useFormLines'

const key = 'purchase_order_select_goods'
const line = (product_name: string): GoodsLine => ({ id: 1, product_name, unit: '个', value_num: 1 })
const names = () => (storage.get<GoodsLine[]>(key) || []).map(({ product_name }) => product_name)

/** Adds a page to the top of the page stack, and returns functions that do what the shell does with it. */
function open({ isMounted = true, pendingLoads = 0 } = {}) {
  const hooks = { show: [], hide: [], tabTap: [], pullDown: [] } as Page['hooks']
  const results = { pendingLoads, resultTargets: [], pendingResults: [] }
  const page = reactive({ id: pageStack.length, hooks, isMounted, ...results }) as unknown as Page
  const run = (moment: 'show' | 'hide') => hooks[moment].forEach((step) => step())
  pageStack.push(page)
  return {
    page,
    addLines: (linesKey: LinesStorageKey | LinesMemoryKey = key) =>
      createSSRApp({})
        .provide(pageKey, page)
        .runWithContext(() => useFormLines(linesKey)),
    show: () => run('show'),
    close() {
      pageStack.splice(pageStack.indexOf(page), 1)
      run('hide')
    },
  }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {}) // no component is unmounted here
  emptyStorage()
  setActivePinia(createPinia())
  pageStack.splice(0)
})

test('a form ignores stored lines of others, and reads the lines from its pickers', () => {
  setFormLines(key, [line('left behind')])
  const form = open()
  const lines = form.addLines()
  form.show()
  expect([lines.rows, names()]).toEqual([[], []])
  lines.set([line('a')])
  setFormLines(key, [...getFormLines(key), line('b')])
  form.show()
  expect(lines.rows.map(({ product_name }) => product_name)).toEqual(['a', 'b'])
  lines.remove(0)
  expect(names()).toEqual(['b'])

  // A second window uses the same storage key.
  localStorage.setItem(key, JSON.stringify([line('elsewhere')]))
  expect(getFormLines(key)).toMatchObject([{ product_name: 'b' }])
  form.show()
  expect(lines.rows).toMatchObject([{ product_name: 'b' }])
})

test('closing a form restores the stored lines of the form below', () => {
  const below = open()
  const lines = below.addLines()
  lines.set([line('a')])
  const above = open()
  const others = above.addLines()
  others.set([line('b')])
  lines.change(0, { value_num: 2 }) // a late reply in the form below doesn't change the stored lines
  expect(names()).toEqual(['b'])
  above.close()
  expect(names()).toEqual(['a'])
  below.show()
  expect(lines.rows).toMatchObject([{ product_name: 'a', value_num: 2 }])
})

test('lines picked before the form is loaded take precedence over its record', () => {
  const form = open({ isMounted: false, pendingLoads: 1 })
  const picker = open()
  setFormLines(key, [line('a'), line('picked')])
  picker.close()
  const lines = form.addLines()
  lines.set([line('a')])
  expect(lines.rows).toHaveLength(2)
})

test('lists in memory belong to one form and aren’t written to the storage', () => {
  const form = open()
  const [materials, products] = [form.addLines('bomMaterialList'), form.addLines('outProductData')]
  materials.set([line('a')])
  setFormLines('bomMaterialList', [...getFormLines('bomMaterialList'), line('b')])
  setFormLines('outProductData', [line('c')])
  form.show()
  expect([materials.rows.length, products.rows.length, localStorage.getItem('outProductData')]).toEqual([
    2,
    1,
    null,
  ])

  // After a reload, the picker doesn't know the lines of its form, so the picked ones are added to the record's lines.
  const unloadedForm = open({ isMounted: false, pendingLoads: 1 })
  const picker = open()
  setFormLines('taskProcessList', [line('picked')])
  picker.close()
  const processes = unloadedForm.addLines('taskProcessList')
  processes.set([line('a')])
  expect(processes.rows.map(({ product_name }) => product_name)).toEqual(['a', 'picked'])
})
