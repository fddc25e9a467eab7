import type { ModuleKey } from '@/shared/rights'
import { advanceSections } from '@/shared/advanceOperations'
import { type PageName, openPage } from '@/shell/pages'
import { signInDesktop } from '../desktopSignIn'

interface Tile {
  index: number
  caption: string
  picture: string
  /** The module for which the user needs the right to add records, and the message if he doesn't have it. */
  requires?: [module: ModuleKey, refusal: string]
  opens: [page: PageName, query?: Record<string, number>] | typeof signInDesktop
}

/** Tiles of the quick-add panel. Their order determines their rows. */
export const tiles: Tile[] = [
  {
    index: 1,
    caption: '收入记账',
    picture: 'common/bill_pop_sr.png',
    requires: ['income_list', '暂无添加收入账单权限'],
    opens: ['addIncomeBill'],
  },
  {
    index: 2,
    caption: '支出记账',
    picture: 'common/bill_pop_zc.png',
    requires: ['expenditure_list', '暂无添加支出账单权限'],
    opens: ['addSpendBill'],
  },
  {
    index: 7,
    caption: '更多记账',
    picture: 'home/home_mg_16.png',
    opens: ['moreChargeAccount', { comeType: advanceSections.all }],
  },
  {
    index: 3,
    caption: '应收记账',
    picture: 'more/more_item3.png',
    requires: ['receivable_list', '暂无添应收款权限'],
    opens: ['addReceivableBill', { id: 0 }],
  },
  {
    index: 4,
    caption: '应付记账',
    picture: 'common/bill_add_yf.png',
    requires: ['payable_list', '暂无添应付款权限'],
    opens: ['addPayBill', { id: 0 }],
  },
  {
    index: 5,
    caption: '收回应收款',
    picture: 'common/bill_add_sys.png',
    requires: ['receivable_list', '暂无添收应收款权限'],
    opens: ['addReceiveDebtBill'],
  },
  {
    index: 6,
    caption: '偿还应付款',
    picture: 'common/bill_add_fyf.png',
    requires: ['payable_list', '暂无添付应付款权限'],
    opens: ['addPayDebtBill'],
  },
  { index: 10, caption: '扫码登录', picture: 'common/add_pc_saosao.png', opens: signInDesktop },
]

/**
 * Opens the page of a tile in the quick-add panel, or scans the code for signing in on a computer. `index` is the tile's
 * field `index`, not its position.
 */
export function openTile(index: number) {
  const opens = tiles.find((tile) => tile.index === index)?.opens
  if (typeof opens === 'function') return opens('摄像头')
  if (opens) openPage(...opens)
}
