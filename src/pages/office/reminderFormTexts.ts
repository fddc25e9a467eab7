type FieldLabel = [name: 'category_id' | 'reminder_time' | 'reminder_mode' | 'is_repeat', label: string]

export interface ReminderFormTexts {
  title: string
  /** Label of the reminder's name. */
  nameLabel: string
  /** Fields with a date or a selection, in the order of the form. */
  rows: FieldLabel[]
  /** Messages if the date or the details are missing. */
  missingMessages: [date: string, details: string]
  saveLabel: string
  successMessage: string
}

/** Texts of the form for a new reminder and for an existing one. */
export const reminderFormTexts: Record<'entry' | 'editor', ReminderFormTexts> = {
  entry: {
    title: '添加周期提醒',
    nameLabel: '提醒名称',
    rows: [
      ['category_id', '周期提醒分类'],
      ['reminder_time', '提醒时间'],
      ['reminder_mode', '提醒频率'],
      ['is_repeat', '重复提醒'],
    ],
    missingMessages: ['周期提醒时间不能为空', '周期提醒详细事项不能为空'],
    saveLabel: '保存周期提醒',
    successMessage: '添加成功',
  },
  editor: {
    title: '编辑周期提醒',
    nameLabel: '任务名称',
    rows: [
      ['category_id', '任务分类'],
      ['reminder_mode', '提醒频率'],
      ['is_repeat', '重复提醒'],
      ['reminder_time', '提醒时间'],
    ],
    missingMessages: ['任务提醒时间不能为空', '任务详细事项不能为空'],
    saveLabel: '保存',
    successMessage: '保存成功',
  },
}
