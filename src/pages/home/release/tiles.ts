import type { ModuleKey } from '@/shared/rights'
import { type PageName, openPage } from '@/shell/pages'
import { signInDesktop } from '../desktopSignIn'

interface Tile {
  index: number
  caption: string
  picture: string
  /** The module whose add right the tile needs, and what a user without it is told. */
  needs?: [module: ModuleKey, refusal: string]
  opens: [page: PageName, query?: Record<string, number>] | typeof signInDesktop
}

/** The tiles of the quick-add panel: what is booked every day first. */
export const tiles: Tile[] = [
  {
    index: 1,
    caption: '收入记账',
    picture: 'common/bill_pop_sr.png',
    needs: ['income_list', '暂无添加收入账单权限'],
    opens: ['addIncomeBill'],
  },
  {
    index: 2,
    caption: '支出记账',
    picture: 'common/bill_pop_zc.png',
    needs: ['expenditure_list', '暂无添加支出账单权限'],
    opens: ['addSpendBill'],
  },
  {
    index: 7,
    caption: '更多记账',
    picture: 'home/home_mg_16.png',
    opens: ['moreChargeAccount', { comeType: 3 }],
  },
  {
    index: 3,
    caption: '应收记账',
    picture: 'more/more_item3.png',
    needs: ['receivable_list', '暂无添应收款权限'],
    opens: ['addReceivableBill', { id: 0 }],
  },
  {
    index: 4,
    caption: '应付记账',
    picture: 'common/bill_add_yf.png',
    needs: ['payable_list', '暂无添应付款权限'],
    opens: ['addPayBill', { id: 0 }],
  },
  {
    index: 5,
    caption: '收回应收款',
    picture: 'common/bill_add_sys.png',
    needs: ['receivable_list', '暂无添收应收款权限'],
    opens: ['addReceiveDebtBill'],
  },
  {
    index: 6,
    caption: '偿还应付款',
    picture: 'common/bill_add_fyf.png',
    needs: ['payable_list', '暂无添付应付款权限'],
    opens: ['addPayDebtBill'],
  },
  { index: 10, caption: '扫码登录', picture: 'common/add_pc_saosao.png', opens: signInDesktop },
]

/** Opens what stands behind a tile; an index without a tile opens nothing. */
export function openTile(index: number) {
  const opens = tiles.find((tile) => tile.index === index)?.opens
  if (typeof opens === 'function') return opens('摄像头')
  if (opens) openPage(...opens)
}
