import { defineStore } from 'pinia'
import type { ProcedureLine } from '../production/procedures'
import { plannedLineAmount, type PlannedLine, plannedLinesTotal } from './plannedLines'

/** A change of one line: its index, and the edited copy. */
interface LineChange {
  setPos: number
  tempItem: { value_num: number | string; actual_purchase_price: number | string }
}
function changeLine(list: PlannedLine[], { setPos, tempItem }: LineChange): void {
  const { value_num: quantity, actual_purchase_price: purchase_price } = tempItem
  Object.assign(list[setPos]!, {
    quantity,
    purchase_price,
    amount: plannedLineAmount({ quantity, purchase_price }),
  })
}

const initialState = () => ({
  /** Materials in the form that is open, and their total amount in yuan. */
  bomMaterialList: [] as PlannedLine[],
  bomMaterialAllMount: 0,
  /** Products of an outsourcing task or a quick production task. */
  outProductData: [] as PlannedLine[],
  taskProcessList: [] as ProcedureLine[],
  /** Lines of a wage sheet. */
  employeeWageList: [] as object[],
})

/** Lists that the forms of production share with the pickers above them. They are kept in memory only. */
export const useMrpData = defineStore('mrpData', {
  state: initialState,
  getters: {
    /** `place` counts from 1. */
    getTaskProcessItem:
      ({ taskProcessList }) =>
      (place: number) =>
        taskProcessList[place - 1],
  },
  actions: {
    setMrpBomMaterialList(list: PlannedLine[]) {
      this.setMrpBomMaterialListMutations({ list, allAmount: plannedLinesTotal(list) })
    },
    setMrpBomMaterialListMutations({ list, allAmount }: { list: PlannedLine[]; allAmount: number }) {
      this.bomMaterialList = list
      this.bomMaterialAllMount = allAmount
    },
    deleteMrpBomMaterialListMutations(place: number) {
      this.bomMaterialList.splice(place, 1)
      this.bomMaterialAllMount = plannedLinesTotal(this.bomMaterialList)
    },
    setMrpBomMaterialListItemMutations(change: LineChange) {
      changeLine(this.bomMaterialList, change)
      this.bomMaterialAllMount = plannedLinesTotal(this.bomMaterialList)
    },

    setMrpOutProductList(list: PlannedLine[]) {
      this.outProductData = list
    },
    deleteMrpOutProductList(place: number) {
      this.outProductData.splice(place, 1)
    },
    setMrpOutProductListItem(change: LineChange) {
      changeLine(this.outProductData, change)
    },

    setMrpTaskProcessList(list: ProcedureLine[]) {
      this.taskProcessList = list
    },
    setMrpTaskConcatProcessList(list: ProcedureLine[]) {
      this.taskProcessList.push(...list)
    },
    deleteMrpTaskProcessItem(place: number) {
      this.taskProcessList.splice(place, 1)
    },
    /** `pos` counts from 1. 0 adds a new line. */
    setMrpTaskProcessItem({ pos, ProcessInfo }: { pos: number; ProcessInfo: ProcedureLine }) {
      this.taskProcessList.splice(pos ? pos - 1 : this.taskProcessList.length, 1, ProcessInfo)
    },

    setMrpEmployeeWageList(list: object[]) {
      this.employeeWageList = list
    },
    setMrpConcatEmployeeWageList(list: object[]) {
      this.employeeWageList.push(...list)
    },
    deleteMrpEmployeeWageList(place: number) {
      this.employeeWageList.splice(place, 1)
    },

    clearMrpData() {
      this.$reset()
    },
  },
})
