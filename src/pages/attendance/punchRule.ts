import { reactive } from 'vue'
import { EmployeeServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { useSave } from '@/components/save/useSave'

/** What a punch asks of the staff, each 0 or 1. It is saved as a whole, also by a page that shows but a part. */
const off = {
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
type Rule = typeof off

export function usePunchRule() {
  const rule = reactive({ ...off })
  /** As the service has it. */
  let stored: Rule = off
  const record = useRecord({
    service: EmployeeServiceUrl,
    action: 'GetFieldPunchRule',
    info: 'FieldPunchRule',
    loaded(info) {
      for (const name of Object.keys(off) as (keyof Rule)[]) rule[name] = info[name]
      stored = { ...rule }
    },
  })
  const save = useSave({
    service: EmployeeServiceUrl,
    action: 'SaveFieldPunchRule',
    fields: () => ({ ...rule }),
    saved() {
      stored = { ...rule }
    },
    done: '保存成功',
    then: () => {},
  })
  /** Saves a switch that has just been tapped, or turns it back. */
  async function saveAtOnce() {
    await save.run()
    Object.assign(rule, stored)
  }
  return { rule, record, save, saveAtOnce }
}
