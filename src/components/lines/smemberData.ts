import { defineStore } from 'pinia'
import type { PlannedLine } from './plannedLines'

/** The uses of a member's packages that the counter is about to book: in memory alone. */
export const useSmemberData = defineStore('smemberData', {
  state: () => ({ packageConsumeList: [] as PlannedLine[] }),
  actions: {
    setMemberPackageConsumeMutations(list: PlannedLine[]) {
      this.packageConsumeList = list
    },
    deleteMemberPackageConsumeListMutations(place: number) {
      this.packageConsumeList.splice(place, 1)
    },
    clearMemberData() {
      this.packageConsumeList = []
    },
  },
})
