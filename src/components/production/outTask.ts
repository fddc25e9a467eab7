import { comeTypeCodes } from '@/shared/comeTypes'
import { isSameValue } from '@/common/numbers'
import { openRecord } from '@/common/recordPages'
import type { LineTexts } from '../documents/lineTexts'
import { plannedLineTexts } from '../documents/lineTexts'
import { type PlannedLine } from '../lines/plannedLines'
import { evenIfEmpty } from '../record/recordView'
import { type ReviewedTaskConfig, taskStates } from './taskConfig'

/** Texts for a product in a plan that awaits approval. */
const reviewTexts = (line: PlannedLine): LineTexts => ({
  picture: line.product_img,
  about: [`规格 : ${line.spec}`, `单位 : ${line.unit || '未设置'}`],
  figures: [
    [line.quantity, '所需数量'],
    [line.unit_price, '成本价'],
    [line.amount, '所需费用'],
  ],
})

/** Tasks that a supplier carries out. */
export const outTask: ReviewedTaskConfig = {
  title: '委外加工',
  changeFlag: 'sync_out_task_manage',
  formPage: 'mrpAddOutTask',
  open: ({ id, status }) => openRecord(status < taskStates.running ? 'outTaskPlan' : 'outTask', id),

  list: {
    action: 'get_outsourcing_list',
    toCard: (task) => ({
      title: `名称: ${task.task_name}`,
      lines: [`委外编号 : ${task.task_no}`, `供应商 : ${task.payee_name}`],
      figures: [
        [task.planned_completion_date, '计划完工'],
        [task.quantity, '生产数量'],
        [task.completion_date || '未完工', '实际完工'],
      ],
    }),
  },

  plan: {
    loadAction: 'get_outsourcing_info2',
    saveAction: 'outsourcing_save',
    rowLabels: {
      task_name: '委外任务名称',
      payee: '供应商',
      planned_completion_date: '计划完工日期',
    },
    goodsLists: [
      {
        name: 'product',
        comeType: comeTypeCodes.outsourcedProduct,
        tab: '委外产品',
        title: '委外产品列表',
        addLabel: '添加委外产品',
        texts: (line) => plannedLineTexts(line, '计划数量'),
        reviewTexts,
        panelTitle: '已选产品',
        priceField: 'unit_price',
      },
    ],
    selectChecks: (checks) => [
      checks.task_name,
      checks.payee,
      checks.planned_completion_date,
      checks.project,
      checks.department,
      checks.product,
    ],
    submittedStatus: taskStates.awaitingApproval,
    flag: 'sync_out_task_info_detail',
  },

  review: {
    auditAction: 'outsourcing_audit',
    deleteAction: 'outsourcing_delete',
    doneMessage: '操作成功',
    infoRows: (task) => [
      ['委外加工名称', task.task_name],
      ['供应商', task.payee_name],
      ['计划完工日期', task.planned_completion_date],
      ['项目', task.project_name],
      ['部门', task.department_name],
      ['录入时间', task.add_time],
      ['状态', task.status_cn],
      ['备注', task.remark || '暂无备注'],
    ],
  },

  detail: {
    loadAction: 'get_outsourcing_info',
    completeAction: 'outsourcing_complete',
    cancelAction: 'outsourcing_cancel',
    deleteAction: 'outsourcing_delete',
    // An expense that is split over several accounts raises only the second flag.
    flags: ['sync_out_task_detail', 'sync_pay'],
    stages: {
      steps: [
        ['material_step', '领料'],
        ['acceptance_step', '验收'],
        ['inbound_step', '入库'],
        ['pay_step', '付款'],
      ],
      finalStage(progress) {
        if (isSameValue(progress, taskStates.void)) return { name: '作废', look: 'void' }
        if (isSameValue(progress, 0)) return { name: '完成', look: 'waits' }
        return isSameValue(progress, 1) ? { name: '完成', look: 'done' } : undefined
      },
    },
    infoRows: (task) => [
      ['委外名称', task.task_name],
      ['供应商', task.payee_name],
      ['计划完工日期', task.planned_completion_date],
      ['项目', task.project_name],
      ['部门', task.department_name],
      ['备注', task.remark || '暂无备注'],
    ],
    progressRows: (task) => [
      ['计划数', task.quantity, evenIfEmpty],
      ['已入库数', task.stock_in_quantity, evenIfEmpty],
      ['实际完工日期', task.completion_date || '未完工'],
      ['总费用', task.total_amount, task.total_amount !== ''],
    ],
    links({ status: task_status, payee_id, payee_name, ...task }) {
      const query = { task_status }
      return [
        [`出库物料 [${task.material_count}]`, '查看及调整物料', 'mrpOutTaskMaterialManage', query],
        [`入库产品 [${task.product_count}]`, '查看及入库产品', 'mrpOutTaskStorageManage', query],
        ['加工费用', '查看及新增加工费用', 'mrpOutTaskCostManage', { ...query, payee_name, payee_id }],
      ]
    },
    whenIncomplete: 'warns',
  },
}
