import { expect, test } from 'vitest'
import { handedUnits, isDefault, openUnits, toggleDefault, unitChecks } from './unitGroup'

const vice = (place: number, name: string, ratio: number) => ({
  [`vice_unit${place}`]: name,
  [`vice_unit_ratio${place}`]: ratio,
  [`vice_unit_is_default${place}`]: place === 1 ? 1 : 0,
  [`vice_unit_sale_price${place}`]: '9.9',
  [`vice_unit_purchase_price${place}`]: '',
})
const product = {
  unit: '个',
  is_multi_unit: 1,
  ...vice(1, '盒', 12),
  ...vice(2, '50%箱', 0.5),
  ...vice(3, '托', 99),
}
const open = (fields: object = product) => openUnits(JSON.stringify(fields))

test('units saved unchanged stay as they are', () => {
  expect(handedUnits(open())).toEqual(product)
})

test('what was taken away, or switched off, is handed back empty', () => {
  const group = open()
  group.vice[1].shown = false
  expect(handedUnits(group)).toMatchObject({ vice_unit2: '', vice_unit_ratio2: 0, vice_unit3: '托' })
  group.is_multi_unit = 0
  expect(handedUnits(group)).toMatchObject({ is_multi_unit: 0, vice_unit1: '', vice_unit_is_default1: 0 })
})

test('one unit is the usual one, or none is ticked', () => {
  const group = open()
  expect([toggleDefault(group, 3, 0), isDefault(group), group.vice[0].is_default]).toEqual([0, true, 0])
  expect([toggleDefault(group, 0, 0), isDefault(group)]).toEqual([1, false])
  expect([toggleDefault(group, 0, 1), isDefault(group)]).toEqual([0, false])
})

test('each unit in use needs a name and a ratio', () => {
  const told = (fields: object) =>
    unitChecks(open(fields))
      .map((check) => check as unknown[])
      .find(([failed]) => failed)?.[1]
  expect(told(product)).toBeUndefined()
  expect(told({})).toBe('请填写基本单位名称')
  expect(told({ ...product, vice_unit_ratio2: '0' })).toBe('请输入副单位2的换算倍数')
  expect(told({ ...product, vice_unit_ratio3: -1 })).toBe('副单位3的换算倍数不能小于0')
  expect(told({ ...product, is_multi_unit: 0, vice_unit1: '' })).toBeUndefined()
})
