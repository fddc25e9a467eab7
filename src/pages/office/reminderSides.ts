type Row = [name: 'category_id' | 'reminder_time' | 'reminder_mode' | 'is_repeat', label: string]

export interface ReminderSide {
  title: string
  /** What its name is called. */
  name: string
  /** What is chosen of it, in order. */
  rows: Row[]
  /** What the user is told while there is no date, or no details. */
  lacks: [date: string, details: string]
  save: string
  done: string
}

/** A new reminder and one that is there are the same form under other names. */
export const reminderSides: Record<'entry' | 'editor', ReminderSide> = {
  entry: {
    title: '添加周期提醒',
    name: '提醒名称',
    rows: [
      ['category_id', '周期提醒分类'],
      ['reminder_time', '提醒时间'],
      ['reminder_mode', '提醒频率'],
      ['is_repeat', '重复提醒'],
    ],
    lacks: ['周期提醒时间不能为空', '周期提醒详细事项不能为空'],
    save: '保存周期提醒',
    done: '添加成功',
  },
  editor: {
    title: '编辑周期提醒',
    name: '任务名称',
    rows: [
      ['category_id', '任务分类'],
      ['reminder_mode', '提醒频率'],
      ['is_repeat', '重复提醒'],
      ['reminder_time', '提醒时间'],
    ],
    lacks: ['任务提醒时间不能为空', '任务详细事项不能为空'],
    save: '保存',
    done: '保存成功',
  },
}
