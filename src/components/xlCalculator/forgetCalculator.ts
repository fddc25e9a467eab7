import { storage } from '@/shell/storage'

/** The next record's amount is worked out anew. */
export const forgetCalculator = () =>
  ['caculator_top', 'caculator_bottom'].forEach((key) => storage.set(key, ''))
