import type { SaveCheck } from '@/components/save/useSave'

type Value = string | number

/** A larger unit, which holds `ratio` base units. */
interface ViceUnit {
  name: Value
  ratio: Value
  is_default: Value
  sale_price: Value
  purchase_price: Value
  /** The second and the third unit can be removed. Their fields stay in the form until it is saved. */
  isShown: boolean
}
/** The units of a product as their form edits them. */
export interface UnitForm {
  unit: Value
  is_multi_unit: Value
  viceUnits: [ViceUnit, ViceUnit, ViceUnit]
}

const unitIndexes = [1, 2, 3] as const

/** Returns the form for the units of a product. `until_object` is the product as JSON, from the page's query. */
export function parseUnitForm(until_object = '{}'): UnitForm {
  const product = JSON.parse(until_object || '{}') as Record<string, Value>
  const is_multi_unit = product.is_multi_unit || 0
  const viceUnits = unitIndexes.map((unitIndex) => ({
    name: product[`vice_unit${unitIndex}`] ?? '',
    ratio: product[`vice_unit_ratio${unitIndex}`] || '',
    is_default: product[`vice_unit_is_default${unitIndex}`] ?? 0,
    // For an unused unit, the product form has the number 0 here.
    sale_price: product[`vice_unit_sale_price${unitIndex}`] || '',
    purchase_price: product[`vice_unit_purchase_price${unitIndex}`] || '',
    // The first larger unit always has its fields in the form.
    isShown: unitIndex === 1 || (is_multi_unit === 1 && !!product[`vice_unit${unitIndex}`]),
  }))
  return { unit: product.unit ?? '', is_multi_unit, viceUnits: viceUnits as UnitForm['viceUnits'] }
}

/** Returns whether one of the larger units is the default. */
export const hasDefaultViceUnit = ({ viceUnits }: UnitForm) =>
  viceUnits.some(({ is_default }) => is_default === 1)

/**
 * Makes a unit the default unit of a product. If the unit already is the default, the product has no default unit
 * afterwards.
 * - `unitIndex`: 0 for the base unit, 1 to 3 for the larger units.
 * - `isBaseUnitDefault`: 1 if the base unit is the current default, otherwise 0.
 *
 * Changes `is_default` of the larger units in the form. Returns the new `isBaseUnitDefault`, which the caller has to store.
 */
export function toggleDefaultUnit(
  { viceUnits }: UnitForm,
  unitIndex: 0 | 1 | 2 | 3,
  isBaseUnitDefault: number,
): 0 | 1 {
  const largerUnit = unitIndex ? viceUnits[unitIndex - 1]! : undefined
  const wasDefault = largerUnit ? largerUnit.is_default === 1 : isBaseUnitDefault === 1
  if (wasDefault) {
    if (!largerUnit) return 0
    largerUnit.is_default = 0
    return isBaseUnitDefault === 1 ? 1 : 0
  }
  for (const unit of viceUnits) unit.is_default = unit === largerUnit ? 1 : 0
  return largerUnit ? 0 : 1
}

/** The larger units, with undefined in place of unused ones. */
const usedViceUnits = ({ is_multi_unit, viceUnits }: UnitForm) =>
  viceUnits.map((unit, index) => (is_multi_unit === 1 && (!index || unit.isShown) ? unit : undefined))

/** Returns the checks to run before the units of a product are saved. Call it at each save. */
export const unitChecks = (form: UnitForm): SaveCheck[] => [
  [form.unit === '', '请填写基本单位名称'],
  ...usedViceUnits(form).flatMap((unit, index): SaveCheck[] =>
    unit
      ? [
          [unit.name === '', `请输入副单位${index + 1}的名称`],
          [!Number(unit.ratio), `请输入副单位${index + 1}的换算倍数`],
          [Number(unit.ratio) < 0, `副单位${index + 1}的换算倍数不能小于0`],
        ]
      : [],
  ),
]

/** Converts the form for units into fields of the product form. For unused units, the fields are '' or 0. */
export const toProductFields = (form: UnitForm): Record<string, Value> => ({
  unit: form.unit,
  is_multi_unit: form.is_multi_unit === 1 ? 1 : 0,
  ...Object.fromEntries(
    usedViceUnits(form).flatMap((unit, index) => [
      [`vice_unit${index + 1}`, unit?.name ?? ''],
      [`vice_unit_ratio${index + 1}`, unit?.ratio ?? 0],
      [`vice_unit_is_default${index + 1}`, unit?.is_default ?? 0],
      [`vice_unit_sale_price${index + 1}`, unit?.sale_price ?? 0],
      [`vice_unit_purchase_price${index + 1}`, unit?.purchase_price ?? 0],
    ]),
  ),
})
