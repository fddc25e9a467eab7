import { debtSideCodes } from '@/shared/debts'
import { documentTypes } from '@/shared/documents'
import { productTypes } from '@/shared/comeTypes'
import { reportPeriods } from '@/shared/reports'
import type { PageName } from '@/shell/pages'

export interface Task {
  label: string
  /** Path below /static/. */
  picture: string
  opens: [page: PageName, query?: Record<string, string | number>]
}
export interface Step {
  title: string
  introduction: string
  /** Text of the button beside each task. */
  buttonText: string
  tip: string
  tasks: Task[]
}

const task = (label: string, picture: string | number, ...opens: Task['opens']): Task => ({
  label,
  picture: typeof picture === 'number' ? `navbar/${picture}.png` : picture,
  opens,
})

/** The first steps of a new company: master data, daily records, reports. */
export const steps: Step[] = [
  {
    title: '设置基础信息',
    introduction: '请录入账户初始金额、合伙人或财务子账号、产品、客户、员工信息等,实现账本信息化管理',
    buttonText: '新增',
    tip: '温馨提示: 网页版支持批量导入产品，客户，供应商等信息，批量打印，一键导入，高效快捷',
    tasks: [
      task('初始化账户余额', 1002002, 'payTypeInitial'),
      task('新增子账号 (股东、财务等)', 1901001, 'employees'),
      task('完善常用分类', 1003001, 'ClassifyManage'),
      task('来往单位(客户/供应商)', 1002003, 'customer'),
      task('产品', 1102002, 'erpGoodsManage', { product_type: productTypes.goods }),
      task('员工', 1401001, 'worker'),
    ],
  },
  {
    title: '开始记账',
    introduction: '交易一笔，记录一笔，彻底告别传统手工记账，告别糊涂账',
    buttonText: '新增',
    tip: '温馨提示: 网页版记账更方便，高效快捷',
    tasks: [
      task('记收入', 'common/bill_pop_sr.png', 'addIncomeBill'),
      task('记支出', 'common/bill_pop_zc.png', 'addSpendBill'),
      task('应收记账', 1001001, 'addReceivableBill', { id: 0 }),
      task('应付记账', 1001002, 'addPayBill', { id: 0 }),
      task('销售出货', 1101002, 'erpSalesOrder', { op_type: documentTypes.order, order_from: '' }),
      task('新增合同', 1201001, 'agreementManage'),
    ],
  },
  {
    title: '查看报表',
    introduction: '系统自动生成数据报表，及时掌握公司经营情况，助力公司发展',
    buttonText: '查看',
    tip: '温馨提示: 使用过程中如遇到任何疑问或建议，可以及时与客服经理联系，我们会及时回复和处理',
    tasks: [
      task('账户余额表', 1002001, 'payTypeManage'),
      task('财务明细', 1702001, 'cashFlowManage'),
      task('月报表', 1701003, 'periodStatisticalDeatil', { searchType: reportPeriods.month }),
      task('应收报表', 1703001, 'debtStatistical', { db_type: debtSideCodes.receivable }),
      task('产品畅销排行', 1704001, 'erpProductSalesRank'),
      task('销售出货毛利', 1704004, 'erpSalesGrossProfit'),
    ],
  },
]
