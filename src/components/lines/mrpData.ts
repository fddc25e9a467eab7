import { defineStore } from 'pinia'
import type { ProcedureLine } from '../production/procedures'
import { amountOf, type PlannedLine, totalOf } from './plannedLines'

/** A change of one line: its place from 0, and the copy that somebody has worked on. */
interface Change {
  setPos: number
  tempItem: { value_num: number | string; actual_purchase_price: number | string }
}
function changeLine(list: PlannedLine[], { setPos, tempItem }: Change): void {
  const { value_num: quantity, actual_purchase_price: purchase_price } = tempItem
  Object.assign(list[setPos]!, { quantity, purchase_price, amount: amountOf({ quantity, purchase_price }) })
}

const start = () => ({
  /** What the record that is being edited is made of, and what that costs. */
  bomMaterialList: [] as PlannedLine[],
  bomMaterialAllMount: 0,
  /** What an outsourcing or a quick task makes. */
  outProductData: [] as PlannedLine[],
  taskProcessList: [] as ProcedureLine[],
  /** The lines of a wage sheet. */
  employeeWageList: [] as object[],
})

/** The lists that the editors of production share with the pages they open: in memory alone. */
export const useMrpData = defineStore('mrpData', {
  state: start,
  getters: {
    /** Counted from 1. */
    getTaskProcessItem:
      ({ taskProcessList }) =>
      (place: number) =>
        taskProcessList[place - 1],
  },
  actions: {
    setMrpBomMaterialList(list: PlannedLine[]) {
      this.setMrpBomMaterialListMutations({ list, allAmount: totalOf(list) })
    },
    setMrpBomMaterialListMutations({ list, allAmount }: { list: PlannedLine[]; allAmount: number }) {
      this.bomMaterialList = list
      this.bomMaterialAllMount = allAmount
    },
    deleteMrpBomMaterialListMutations(place: number) {
      this.bomMaterialList.splice(place, 1)
      this.bomMaterialAllMount = totalOf(this.bomMaterialList)
    },
    setMrpBomMaterialListItemMutations(change: Change) {
      changeLine(this.bomMaterialList, change)
      this.bomMaterialAllMount = totalOf(this.bomMaterialList)
    },

    setMrpOutProductList(list: PlannedLine[]) {
      this.outProductData = list
    },
    deleteMrpOutProductList(place: number) {
      this.outProductData.splice(place, 1)
    },
    setMrpOutProductListItem(change: Change) {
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
    /** Counted from 1; 0 is a new line. */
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
