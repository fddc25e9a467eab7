import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createSSRApp, reactive } from 'vue'
import { emptyStorage } from '@/common/session.fixture'
import { pageKey, type Page, pageStack } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { LinesStorageKey, LinesMemoryKey } from '@/shared/comeTypes'
import type { GoodsLine } from './mergeLines'
import { storedLines, storeLines, useLines } from './useLines'

const key = 'purchase_order_select_goods'
const line = (product_name: string): GoodsLine => ({ id: 1, product_name, unit: '个', value_num: 1 })
const names = () => (storage.get<GoodsLine[]>(key) || []).map(({ product_name }) => product_name)

/** A document on top of the stack, with what the shell does to it. */
function open({ isMounted = true, pendingLoads = 0 } = {}) {
  const hooks = { show: [], hide: [], tabTap: [], pullDown: [] } as Page['hooks']
  const results = { pendingLoads, resultTargets: [], pendingResults: [] }
  const page = reactive({ id: pageStack.length, hooks, isMounted, ...results }) as unknown as Page
  const run = (moment: 'show' | 'hide') => hooks[moment].forEach((step) => step())
  pageStack.push(page)
  return {
    page,
    useLines: (under: LinesStorageKey | LinesMemoryKey = key) =>
      createSSRApp({})
        .provide(pageKey, page)
        .runWithContext(() => useLines(under)),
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

test('a form starts without what lies there, and takes up what its pickers bring', () => {
  storeLines(key, [line('left behind')])
  const form = open()
  const lines = form.useLines()
  form.show()
  expect([lines.rows, names()]).toEqual([[], []])
  lines.set([line('a')])
  storeLines(key, [...storedLines(key), line('b')])
  form.show()
  expect(lines.rows.map(({ product_name }) => product_name)).toEqual(['a', 'b'])
  lines.remove(0)
  expect(names()).toEqual(['b'])

  // A second window has a document under the same key.
  localStorage.setItem(key, JSON.stringify([line('elsewhere')]))
  expect(storedLines(key)).toMatchObject([{ product_name: 'b' }])
  form.show()
  expect(lines.rows).toMatchObject([{ product_name: 'b' }])
})

test('a form above another gives back its lines before that one shows', () => {
  const below = open()
  const lines = below.useLines()
  lines.set([line('a')])
  const above = open()
  const others = above.useLines()
  others.set([line('b')])
  lines.change(0, { value_num: 2 }) // a late reply below leaves the key alone
  expect(names()).toEqual(['b'])
  above.close()
  expect(names()).toEqual(['a'])
  below.show()
  expect(lines.rows).toMatchObject([{ product_name: 'a', value_num: 2 }])
})

test('what is picked before the form is there again counts more than its record', () => {
  const form = open({ isMounted: false, pendingLoads: 1 })
  const picker = open()
  storeLines(key, [line('a'), line('picked')])
  picker.close()
  const lines = form.useLines()
  lines.set([line('a')])
  expect(lines.rows).toHaveLength(2)
})

test('lists in memory serve one form, and are kept nowhere', () => {
  const form = open()
  const [materials, products] = [form.useLines('bomMaterialList'), form.useLines('outProductData')]
  materials.set([line('a')])
  storeLines('bomMaterialList', [...storedLines('bomMaterialList'), line('b')])
  storeLines('outProductData', [line('c')])
  form.show()
  expect([materials.rows.length, products.rows.length, localStorage.getItem('outProductData')]).toEqual([
    2,
    1,
    null,
  ])

  // After a reload the picker doesn't know what its form holds: its choice joins the record's lines.
  const asleep = open({ isMounted: false, pendingLoads: 1 })
  const picker = open()
  storeLines('taskProcessList', [line('picked')])
  picker.close()
  const processes = asleep.useLines('taskProcessList')
  processes.set([line('a')])
  expect(processes.rows.map(({ product_name }) => product_name)).toEqual(['a', 'picked'])
})
