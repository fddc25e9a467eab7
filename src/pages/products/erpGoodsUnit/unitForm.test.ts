import { expect, test } from 'vitest'
import { toProductFields, hasDefaultViceUnit, parseUnitForm, toggleDefaultUnit, unitChecks } from './unitForm'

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
const parse = (fields: object = product) => parseUnitForm(JSON.stringify(fields))

test('saving units without changes returns the same fields', () => {
  expect(toProductFields(parse())).toEqual(product)
})

test('removed and disabled units are returned empty', () => {
  const group = parse()
  group.viceUnits[1].isShown = false
  expect(toProductFields(group)).toMatchObject({ vice_unit2: '', vice_unit_ratio2: 0, vice_unit3: '托' })
  group.is_multi_unit = 0
  expect(toProductFields(group)).toMatchObject({ is_multi_unit: 0, vice_unit1: '', vice_unit_is_default1: 0 })
})

test('at most one unit is the default', () => {
  const group = parse()
  expect([toggleDefaultUnit(group, 3, 0), hasDefaultViceUnit(group), group.viceUnits[0].is_default]).toEqual([
    0,
    true,
    0,
  ])
  expect([toggleDefaultUnit(group, 0, 0), hasDefaultViceUnit(group)]).toEqual([1, false])
  expect([toggleDefaultUnit(group, 0, 1), hasDefaultViceUnit(group)]).toEqual([0, false])
})

test('every unit in use needs a name and a ratio', () => {
  const findError = (fields: object) =>
    unitChecks(parse(fields))
      .map((check) => check as unknown[])
      .find(([failed]) => failed)?.[1]
  expect(findError(product)).toBeUndefined()
  expect(findError({})).toBe('请填写基本单位名称')
  expect(findError({ ...product, vice_unit_ratio2: '0' })).toBe('请输入副单位2的换算倍数')
  expect(findError({ ...product, vice_unit_ratio3: -1 })).toBe('副单位3的换算倍数不能小于0')
  expect(findError({ ...product, is_multi_unit: 0, vice_unit1: '' })).toBeUndefined()
})
