import type { EquityType } from '@/common/recordPages'
import { confirm } from '@/shell/messages'
import { openPage } from '@/shell/pages'

/** Category whose bills can only be entered on the shareholders' page. `selectType` is the tab to open there. */
export interface ShareholderCategory {
  category: '股东投资' | '股东分红'
  selectType: EquityType
}

/**
 * Tells the user that bills of this category are entered on the shareholders' page, and offers to open that page. Call it
 * instead of saving such a bill.
 */
export async function offerShareholderPage({ category, selectType }: ShareholderCategory) {
  const text = `${category}请到更多功能->${category}模块添加数据`
  if (await confirm(text, { title: '温馨提示!', yes: '去添加' })) openPage('investmentBill', { selectType })
}
