import { reactive } from 'vue'
import { EmployeeServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { useSave } from '@/components/save/useSave'

/** Settings of punches, each 0 or 1. All are saved together, even by a page that shows only some. */
const emptyRule = {
  is_photo_show: 0,
  is_photo_required: 0,
  is_photo_choose: 0,
  is_video_show: 0,
  is_video_required: 0,
  is_video_choose: 0,
  is_remark_required: 0,
  is_employee_delete: 0,
  is_attach_show: 0,
  is_enable_address_punch: 0,
  is_exceed_address_time_punch: 0,
}
type Rule = typeof emptyRule

/**
 * Loads the settings for punches (clocking in outside the office).
 * - `rule` contains the settings, as a reactive object.
 * - `record` is the loading state for `<RecordGate>`.
 * - `save.run()` saves all settings. The page stays open.
 * - `saveSwitch()` saves all settings after a tap on a switch. If that fails, all settings are reset to the saved ones.
 */
export function usePunchRule() {
  const rule = reactive({ ...emptyRule })
  /** Last saved state. */
  let stored: Rule = emptyRule
  const record = useRecord({
    service: EmployeeServiceUrl,
    action: 'GetFieldPunchRule',
    info: 'FieldPunchRule',
    onLoaded(info) {
      for (const name of Object.keys(emptyRule) as (keyof Rule)[]) rule[name] = info[name]
      stored = { ...rule }
    },
  })
  const save = useSave({
    service: EmployeeServiceUrl,
    action: 'SaveFieldPunchRule',
    fields: () => ({ ...rule }),
    onSaved() {
      stored = { ...rule }
    },
    successMessage: '保存成功',
    afterSave: () => {},
  })
  /** Saves after a tap on a switch, and resets it if that fails. */
  async function saveSwitch() {
    await save.run()
    Object.assign(rule, stored) // changes nothing after a success
  }
  return { rule, record, save, saveSwitch }
}
