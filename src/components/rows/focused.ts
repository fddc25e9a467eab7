import { nextTick } from 'vue'

/** `<van-field v-if="open" v-focused>` in a dialog is ready to type as it opens. The dialog itself has the focus first. */
export const vFocused = {
  mounted: (row: HTMLElement) => void nextTick(() => row.querySelector('input')?.focus()),
}
