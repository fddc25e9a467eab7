import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useMrpData } from './mrpData'
import { toPlannedLine } from './plannedLines'

test('the total amount of the materials follows every change', () => {
  setActivePinia(createPinia())
  const plan = useMrpData()
  const line = (purchase_price: number) =>
    toPlannedLine({ id: 7, product_name: '陶土', unit: 'kg', purchase_price }, 1)
  plan.setMrpBomMaterialList([line(0.1), line(0.2), line(5)])
  expect(plan.bomMaterialAllMount).toBe(5.3)
  plan.deleteMrpBomMaterialListMutations(2)
  expect(plan.bomMaterialAllMount).toBe(0.3)
  const tempItem = { value_num: '3', actual_purchase_price: 0.4 }
  plan.setMrpBomMaterialListItemMutations({ setPos: 1, tempItem })
  expect([plan.bomMaterialList[1]!.amount, plan.bomMaterialAllMount]).toEqual([1.2, 1.3])
  plan.clearMrpData()
  expect([plan.bomMaterialList, plan.bomMaterialAllMount]).toEqual([[], 0])
})
