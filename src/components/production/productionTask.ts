import { comeTypeCodes } from '@/shared/comeTypes'
import { isSameValue, formatQuantity } from '@/common/numbers'
import { openRecord } from '@/common/recordPages'
import { plannedLineTexts } from '../documents/lineTexts'
import { evenIfEmpty } from '../record/recordView'
import { type ReviewedTaskConfig, taskStates } from './taskConfig'

/** Texts for the states of a plan, by code. */
const planNames = ['', '意向任务', '待审核', '加工中', '已完工', '已作废']

/** Tasks of the company's own workshop, which make one product step by step. */
export const productionTask: ReviewedTaskConfig = {
  title: '生产任务',
  changeFlag: 'sync_task_manage',
  formPage: 'mrpAddTask',
  open: ({ id, status }) => openRecord(status < taskStates.running ? 'taskPlan' : 'task', id),

  list: {
    action: 'get_task_list',
    hasFilters: true,
    toCard: (task) => ({
      title: `编号:${task.task_no}`,
      picture: task.product_img,
      lines: [`商品 : ${task.product_name}`, `规格 : ${task.spec}`, `单位 : ${task.unit || '未设置'}`],
      figures: [
        [task.planned_completion_date, '计划完工'],
        [task.quantity, '计划生产'],
        [task.completion_date || '未完工', '实际完工'],
      ],
    }),
  },

  plan: {
    loadAction: 'get_task_info2',
    saveAction: 'task_save',
    rowLabels: {
      product: '生产产品',
      quantity: '生产数量',
      planned_completion_date: '计划完工日期',
      is_in_order: '按顺序执行',
    },
    goodsLists: [
      {
        name: 'material',
        comeType: comeTypeCodes.bomMaterial,
        tab: '所需物料',
        title: (count) => `所需物料共${count}种`,
        addLabel: '添加物料',
        texts: (line) => plannedLineTexts(line),
      },
    ],
    hasProcedures: true,
    hasPictures: true,
    selectChecks: (checks) => [
      checks.product_id,
      checks.quantity,
      checks.planned_completion_date,
      checks.material,
      checks.process,
      checks.project,
      checks.department,
    ],
    submittedStatus: taskStates.awaitingApproval,
    flag: 'sync_mrp_task_detail_info',
  },

  review: {
    auditAction: 'task_audit',
    deleteAction: 'task_delete',
    doneMessage: '操作账单成功',
    infoRows: (task) => [
      ['生产产品', task.product_name],
      ['生产数量', `${formatQuantity(task.quantity)} ${task.unit ?? ''}`],
      ['计划完工日期', task.planned_completion_date],
      ['项目', task.project_name],
      ['部门', task.department_name],
      ['按顺序执行', isSameValue(task.is_in_order, 1) ? '是' : '否'],
      ['录入时间', task.add_time],
      ['状态', planNames[Number(task.status)]],
      ['备注', task.remark || '暂无备注'],
    ],
  },

  detail: {
    loadAction: 'get_task_info',
    completeAction: 'task_complete',
    cancelAction: 'task_cancel',
    deleteAction: 'task_delete',
    flags: ['sync_task_detail'],
    stages: {
      steps: [
        ['process_step', '工序'],
        ['material_step', '物料'],
        ['acceptance_step', '验收'],
        ['inbound_step', '入库'],
      ],
      finalStage(progress) {
        if (isSameValue(progress, taskStates.void)) return { name: '作废', look: 'void' }
        return { name: '完工', look: isSameValue(progress, 0) ? 'waits' : 'done' }
      },
    },
    showsProduct: true,
    infoRows: (task) => [
      ['任务编号', task.task_no],
      ['计划数量', task.quantity, evenIfEmpty],
      ['计划完工日期', task.planned_completion_date],
      ['项目', task.project_name],
      ['部门', task.department_name],
      ['录入时间', task.add_time],
      ['备注', task.remark || '暂无备注'],
    ],
    progressRows: (task) => [
      ['已入库数量', task.stock_in_quantity, evenIfEmpty],
      ['验收合格', task.qualified_quantity, evenIfEmpty],
      ['实际完工日期', task.completion_date || '未完工'],
      ['合计成本', task.amout, task.amout !== ''],
    ],
    links({ status: task_status, ...task }) {
      const query = { task_status }
      return [
        [`物料信息 [${task.material_count}]`, '查看及调整物料', 'mrpTaskMaterialManage', query],
        [`工序信息 [${task.process_count}]`, '查看及调整工序', 'mrpTaskProcedureManage', query],
        [`验收记录 [${task.acceptance_count}]`, '查看及调整验收', 'mrpTaskCheckManage', query],
        [`入库记录 [${task.inbound_count}]`, '查看及调整入库', 'mrpTaskStorageManage', query],
        [`产品设计图 [${task.attach_count}]`, '查看及调整图纸', 'mrpTaskDesignPictures'],
      ]
    },
    whenIncomplete: 'refuses',
  },
}
