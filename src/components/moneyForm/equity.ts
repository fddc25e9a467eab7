import { confirm } from '@/shell/messages'
import { openPage } from '@/shell/pages'

/** A category whose bills belong to the room of the shareholders, and the list that it opens there. */
export interface Equity {
  category: '股东投资' | '股东分红'
  selectType: 0 | 1
}

/** Tells so, in place of a save, and leads there. */
export async function leaveToShareholders({ category, selectType }: Equity) {
  const text = `${category}请到更多功能->${category}模块添加数据`
  if (await confirm(text, { title: '温馨提示!', yes: '去添加' })) openPage('investmentBill', { selectType })
}
