import { storage } from '@/shell/storage'

/** Deletes the stored expression and result of the calculator, so that it opens empty for the next record. */
export const clearCalculator = () =>
  ['caculator_top', 'caculator_bottom'].forEach((key) => storage.set(key, ''))
