import { onUnmounted } from 'vue'
import { storage } from '@/shell/storage'

const forget = () => ['caculator_top', 'caculator_bottom'].forEach((key) => storage.set(key, ''))

/** For an entry form: its calculator starts empty, and again with each record that the result is called for. */
export function useFreshCalculator() {
  forget()
  onUnmounted(forget)
  return forget
}
