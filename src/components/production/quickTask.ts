import { comeTypeCodes } from '@/shared/comeTypes'
import { openRecord } from '@/common/recordPages'
import { openPage } from '@/shell/pages'
import { plannedLineTexts } from '../documents/lineTexts'
import { evenIfEmpty } from '../record/recordView'
import { hasEnded, taskStates, type TaskConfig } from './taskConfig'

/** Tasks without procedures, approval and inspection: materials go out, products come in. */
export const quickTask: TaskConfig = {
  title: '快速生产',
  changeFlag: 'sync_fast_task_manage',
  formPage: 'mrpAddFastTask',
  open: ({ id, status }) =>
    status < taskStates.running ? openPage('mrpAddFastTask', { task_id: id }) : openRecord('quickTask', id),

  list: {
    action: 'get_rapid_task_list',
    toCard: (task) => ({
      title: `名称: ${task.task_name}`,
      lines: [
        `生产编号 : ${task.task_no}`,
        ...(task.project_name ? [`关联项目 : ${task.project_name}`] : []),
      ],
      figures: [
        [task.date, '创建日期'],
        [task.quantity, '生产数量'],
        [task.production_costs, '生产成本'],
      ],
    }),
  },

  plan: {
    loadAction: 'get_rapid_task_info',
    saveAction: 'rapid_task_save',
    rowLabels: { task_name: '任务名称', date: '日期' },
    goodsLists: [
      {
        name: 'product',
        comeType: comeTypeCodes.quickTaskProduct,
        tab: '生产成品',
        title: (count) => `生产产品共${count}种`,
        addLabel: '添加成品',
        texts: (line) => plannedLineTexts(line, '所需数量', '总金额'),
      },
      {
        name: 'material',
        comeType: comeTypeCodes.quickTaskMaterial,
        tab: '生产物料',
        title: (count) => `所需物料共${count}种`,
        addLabel: '添加物料',
        texts: (line) => plannedLineTexts(line),
      },
    ],
    hasPictures: true,
    selectChecks: (checks) => [
      checks.task_name,
      checks.date,
      checks.material,
      checks.product,
      checks.project,
      checks.department,
    ],
    submittedStatus: taskStates.running,
    flag: 'sync_fast_task_detail_info',
  },

  detail: {
    loadAction: 'get_rapid_task_info',
    completeAction: 'rapid_task_complete',
    cancelAction: 'rapid_task_cancel',
    deleteAction: 'rapid_task_delete',
    flags: ['sync_fast_task_detail_info'],
    infoRows: (task) => [
      ['任务名称', task.task_name],
      ['任务编号', task.task_no],
      ['生产日期', task.date],
      ['项目', task.project_name],
      ['部门', task.department_name],
      ['录入时间', task.add_time],
      ['备注', task.remark || '暂无备注'],
    ],
    progressRows: (task) => [
      ['生产数量', task.quantity, evenIfEmpty],
      ['已入库数量', task.stock_in_quantity, evenIfEmpty],
      ['原材料数量', task.material_quantity, evenIfEmpty],
      ['已出库数量', task.stock_out_quantity, evenIfEmpty],
      ['生产状态', task.status_cn],
    ],
    links: (task) => [
      [`生产成品 [${task.product_list.length}]`, '查看及调整成品', 'mrpFastTaskProductManage'],
      [`原材料 [${task.material_list.length}]`, '查看及调整原材料', 'mrpFastTaskMaterialManage'],
      [`成品入库记录 [${task.inbound_list.length}]`, '查看记录', 'mrpFastTaskProductRecord'],
      [`原材料出库记录 [${task.outbound_list.length}]`, '查看记录', 'mrpFastTaskMaterialRecord'],
      [`附件 [${task.attach_list.length}]`, '查看附件', 'mrpFastTaskDesignPictures'],
    ],
    extraActions({ id: task_id, action_list: allowed, status, quantity, stock_in_quantity }) {
      if (hasEnded(status)) return undefined
      const isIncomplete = Number(quantity) > Number(stock_in_quantity)
      return {
        first: [
          {
            label: '入库',
            when: allowed.task_inbound,
            tone: isIncomplete ? 'primary' : undefined,
            run: () => openPage('mrpFastTaskProductInbound', { task_id }),
          },
          {
            label: '出库',
            when: allowed.task_outbound,
            run: () => openPage('mrpFastTaskMaterialOutbound', { task_id }),
          },
        ],
        last: [{ label: '编辑', when: allowed.edit, run: () => openPage('mrpAddFastTask', { task_id }) }],
      }
    },
    whenIncomplete: 'warns',
  },
}
