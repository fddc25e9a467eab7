import type { Check } from '@/components/save/useSave'

type Value = string | number

/** A unit that holds so many of the smallest. */
interface ViceUnit {
  name: Value
  ratio: Value
  is_default: Value
  sale_price: Value
  purchase_price: Value
  /** The second and the third can be taken away. What was typed in them stays until the units are saved. */
  shown: boolean
}
export interface UnitGroup {
  unit: Value
  is_multi_unit: Value
  vice: [ViceUnit, ViceUnit, ViceUnit]
}

const places = [1, 2, 3] as const

/** The units of a product out of the query. */
export function openUnits(until_object = '{}'): UnitGroup {
  const product = JSON.parse(until_object || '{}') as Record<string, Value>
  const is_multi_unit = product.is_multi_unit || 0
  const vice = places.map((place) => ({
    name: product[`vice_unit${place}`] ?? '',
    ratio: product[`vice_unit_ratio${place}`] || '',
    is_default: product[`vice_unit_is_default${place}`] ?? 0,
    // A number 0 is what an unused unit was handed back with.
    sale_price: product[`vice_unit_sale_price${place}`] || '',
    purchase_price: product[`vice_unit_purchase_price${place}`] || '',
    shown: place === 1 || (is_multi_unit === 1 && !!product[`vice_unit${place}`]),
  }))
  return { unit: product.unit ?? '', is_multi_unit, vice: vice as UnitGroup['vice'] }
}

export const isDefault = ({ vice }: UnitGroup) => vice.some(({ is_default }) => is_default === 1)

/** Ticks one unit as the usual one, or takes the tick away: 0 is the smallest, whose own tick comes and goes with it. */
export function toggleDefault({ vice }: UnitGroup, place: 0 | 1 | 2 | 3, base: number): 0 | 1 {
  const before = place ? vice[place - 1]!.is_default === 1 : base === 1
  if (before) {
    if (place) vice[place - 1]!.is_default = 0
    return place && base === 1 ? 1 : 0
  }
  vice.forEach((unit, index) => (unit.is_default = index + 1 === place ? 1 : 0))
  return place ? 0 : 1
}

/** The secondary units that count. */
const used = ({ is_multi_unit, vice }: UnitGroup) =>
  vice.map((unit, index) => (is_multi_unit === 1 && (!index || unit.shown) ? unit : undefined))

export const unitChecks = (group: UnitGroup): Check[] => [
  [group.unit === '', '请填写基本单位名称'],
  ...used(group).flatMap((unit, index): Check[] =>
    unit
      ? [
          [unit.name === '', `请输入副单位${index + 1}的名称`],
          [!Number(unit.ratio), `请输入副单位${index + 1}的换算倍数`],
          [Number(unit.ratio) < 0, `副单位${index + 1}的换算倍数不能小于0`],
        ]
      : [],
  ),
]

/** The units as the product below holds them. */
export const handedUnits = (group: UnitGroup): Record<string, Value> => ({
  unit: group.unit,
  is_multi_unit: group.is_multi_unit === 1 ? 1 : 0,
  ...Object.fromEntries(
    used(group).flatMap((unit, index) => [
      [`vice_unit${index + 1}`, unit?.name ?? ''],
      [`vice_unit_ratio${index + 1}`, unit?.ratio ?? 0],
      [`vice_unit_is_default${index + 1}`, unit?.is_default ?? 0],
      [`vice_unit_sale_price${index + 1}`, unit?.sale_price ?? 0],
      [`vice_unit_purchase_price${index + 1}`, unit?.purchase_price ?? 0],
    ]),
  ),
})
