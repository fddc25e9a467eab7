import { nextTick } from 'vue'

/**
 * Directive that focuses a field when it appears in a dialog: `<van-field v-if="open" v-focused>`. It waits one tick, since
 * the dialog takes the focus first.
 */
export const vFocused = {
  mounted: (row: HTMLElement) => void nextTick(() => row.querySelector('input')?.focus()),
}
