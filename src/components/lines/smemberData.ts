import { defineStore } from 'pinia'
import type { PlannedLine } from './plannedLines'

/**
 * Items of packages that a member is about to use, for the member sales form and its picker. They are kept in memory only.
 */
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
