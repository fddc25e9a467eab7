import { productTypes } from '../../../src/shared/comeTypes'
import { type ChargingType, workStatuses } from '../../../src/shared/wages'
import { auditModes, requiredApprovers } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { debtRelationTypes } from '../../../src/shared/debts'
import { inspectionTypes, moveDirections } from '../../../src/shared/production'
import { taskStates } from '../../../src/shared/taskStates'
import { auditSetting } from '../../core'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { product, warehouse } from '../../records/goods/products'
import { task } from '../../records/production/tasks'
import { procedureStates } from '../../records/production/workReports'
import { billSides } from '../../records/money/bills'
import { saveBill } from '../../records/money/billEntry'
import { saveDebt } from '../../records/money/debtEntry'
import { debtSides } from '../../records/money/debts'
import { ProductionService as boms } from './boms'
import { ProductionService as materials } from './materials'
import { ProductionService as outputs } from './outputs'
import { ProductionService as outsourcing } from './outsourcing'
import { ProductionService as procedures } from './procedures'
import { ProductionService as quickTasks } from './quickTasks'
import { ProductionService as tasks } from './tasks'
import { ProductionService as wages } from './wages'

export const dependsOn = ['products', 'trade', 'stock', 'staff', 'purchases']

/** Products that the company makes: name, variant, unit, category, sales price, purchase price and pieces in a box. */
const products = [
  ['美术课材料包', '小学低年级', '套', '美术用品', 29.9, 13.5, 20],
  ['新年手账礼盒', '12 格', '盒', '文具', 58, 6.8, 0],
  ['印花纸箱', '青禾标志 5号', '个', '包装', 4.2, 1.9, 0],
] as const

/** Procedures: order, charging type (1 piecework, 2 hourly), wage, expected hours, whether it is inspected, and employees. */
const library = {
  裁纸: [1, 1, 0.3, 0, 0, '韩冬'],
  分装: [2, 1, 0.6, 0, 1, '韩冬 许念'],
  贴标: [3, 1, 0.15, 0, 0, '许念'],
  抽检: [4, 2, 28, 0.5, 0, '方至诚'],
} as const
type ProcedureName = keyof typeof library

/** Bills of materials, by product: materials with quantity and unit, and procedures. */
const bomsByProduct: Record<
  string,
  { materials: [name: string, quantity: number, unit?: string][]; procedures: ProcedureName[] }
> = {
  美术课材料包: {
    materials: [
      ['彩色卡纸', 1],
      ['超轻黏土', 0.1],
      ['中性笔', 0.25, '盒'],
      ['礼品袋', 1],
    ],
    procedures: ['裁纸', '分装', '抽检'],
  },
  新年手账礼盒: {
    materials: [
      ['礼品袋', 1],
      ['中性笔', 2],
      ['拉菲草', 0.2],
    ],
    procedures: ['分装', '贴标'],
  },
}

/**
 * Adds demo data: some weeks of production in a workshop and at a supplier, and quick tasks. Requires the demo data of the
 * features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn, contextOn, callAction }) => {
  const start = bookOn(daysAgo(60))
  const mainWarehouse = start.first(warehouse, { warehouse_name: '城东仓库' })!.id
  const employeeId = (real_name: string) => start.first(employee, { real_name })!.id
  const findProduct = (product_name: string) => start.first(product, { product_name })!

  for (const [product_name, spec, unit, category_name, sale_price, purchase_price, box] of products)
    start.save(product, {
      product_name,
      product_type: productTypes.goods,
      spec,
      unit,
      sale_price,
      purchase_price,
      category_id: start.first(category, { category_type: 'producttype', category_name })!.id,
      ...(box && { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: box }),
    })

  const toEmployeeList = (names: string) =>
    names.split(' ').map((employee_name) => ({ employee_id: employeeId(employee_name), employee_name }))
  const toProcedure = (process_name: ProcedureName) => {
    const [execution_order, charging_type, wage, time_consuming, is_required_acceptance, names] =
      library[process_name]
    const fields = { execution_order, charging_type, wage, time_consuming, is_required_acceptance }
    return { process_name, ...fields, employees: toEmployeeList(names) }
  }
  const procedureIds = new Map(
    (Object.keys(library) as ProcedureName[]).map((name) => {
      const { employees: process_employee_data, ...fields } = toProcedure(name)
      return [name, callAction(59, boms.process_save, { ...fields, process_employee_data }).id]
    }),
  )

  /** Returns the line of a material, at its price for this unit. */
  const line = (name: string, quantity: number, lineUnit?: string) => {
    const { id: product_id, unit, purchase_price, vice_unit1, vice_unit_ratio1 } = findProduct(name)
    const price = Number(purchase_price) * (lineUnit && lineUnit === vice_unit1 ? vice_unit_ratio1 : 1)
    const amount = Math.round(price * quantity * 1e8) / 1e8
    const prices = { purchase_price: price, unit_price: price, amount }
    return { id: 0, product_id, unit: lineUnit ?? unit, quantity, ...prices }
  }
  for (const [name, { materials, procedures }] of Object.entries(bomsByProduct)) {
    const bom_product_id = findProduct(name).id
    const material_data = materials.map(([material, quantity, unit]) => line(material, quantity, unit))
    callAction(58, boms.bom_material_save2, { bom_product_id, material_data })
    callAction(58, boms.bom_process_save2, {
      bom_product_id,
      process_ids: procedures.map((procedureName) => procedureIds.get(procedureName)).join(),
    })
  }

  const picture = (name: string, title: string) => ({
    attach_id: 0,
    attach_filename: title,
    attach_filepath: `/static/demo/${name}`,
    attach_filesize: 40,
  })

  /** Plans a task with the product's bill of materials, to be completed `due` days later. */
  const plan = (
    daysBack: number,
    name: string,
    quantity: number,
    due: number,
    extraFields: Record<string, string | number> = {},
  ) => {
    const { id: product_id, unit } = { ...findProduct(name), ...extraFields }
    const bomFields = { bom_product_id: product_id, quantity, unit }
    return callAction(daysBack, tasks.task_save, {
      task_id: 0,
      product_id,
      unit,
      quantity,
      planned_completion_date: daysAgo(daysBack - due),
      material_data: callAction(daysBack, boms.get_bom_material_list2, bomFields).MaterialList.map(
        (material) => ({
          ...material,
          id: 0,
        }),
      ),
      process_data: callAction(daysBack, boms.select_process, bomFields).ProcessList.map(
        ({ employee_list, ...procedure }) => ({
          ...procedure,
          id: 0,
          employee_ids: employee_list.map(({ employee_id }) => employee_id).join(),
        }),
      ),
      status: taskStates.awaitingApproval,
      ...extraFields,
    }).id
  }
  const getMaterials = (task_id: number) =>
    callAction(0, materials.get_task_material_list, { task_id }).MaterialList
  const issue = (daysBack: number, task_id: number, share = 1) =>
    callAction(daysBack, materials.task_material_picking, {
      task_id,
      op_type: moveDirections.forward,
      warehouse_id: mainWarehouse,
      employee_id: employeeId('韩冬'),
      material_data: getMaterials(task_id).map(({ id, quantity }) => ({
        id,
        picking_quantity: Math.round(quantity * share * 1e6) / 1e6,
      })),
    })
  const use = (daysBack: number, task_id: number, share: number, scrapped = 0) =>
    callAction(daysBack, materials.task_material_used, {
      task_id,
      material_data: getMaterials(task_id).map(({ id, quantity }, index) => ({
        id,
        used_quantity: Math.round(quantity * share * 1e6) / 1e6,
        waste_quantity: index ? 0 : scrapped,
      })),
    })
  /** Reports the work on a procedure. For each employee: finished pieces, scrapped pieces and hours. */
  const report = (
    daysBack: number,
    task_id: number,
    procedureName: ProcedureName,
    ...work: [number, number, number?][]
  ) => {
    const list = callAction(0, procedures.get_task_process_list, { task_id }).ProcessList
    const {
      id: task_process_id,
      employee_list,
      is_required_acceptance,
    } = list.find(({ process_name }) => process_name === procedureName)!
    callAction(daysBack, procedures.task_process_execution, {
      task_id,
      task_process_id,
      employee_id: employeeId('方至诚'),
      start_time: `${daysAgo(daysBack)} 09:00`,
      end_time: `${daysAgo(daysBack)} 17:30`,
      process_employee_data: work.map(([qualified_quantity, waste_quantity, work_hour = ''], index) => ({
        ...employee_list[index],
        qualified_quantity,
        waste_quantity,
        work_hour,
      })),
    })
    return {
      end() {
        const finishedCount = work.reduce((sum, [qualified_quantity]) => sum + qualified_quantity, 0)
        if (is_required_acceptance)
          inspect(daysBack, task_id, {
            acceptance_type: inspectionTypes.procedure,
            process_id: task_process_id,
            qualified_quantity: finishedCount,
          })
        callAction(daysBack, procedures.process_execution_status_update, {
          task_id,
          task_process_id,
          status: procedureStates.ended,
        })
      },
    }
  }
  const inspect = (daysBack: number, task_id: number, fields: Record<string, number>) =>
    callAction(daysBack, outputs.task_acceptance_save, {
      task_id,
      acceptance_type: inspectionTypes.product,
      acceptance_date: daysAgo(daysBack),
      employee_id: employeeId('方至诚'),
      ...fields,
    })
  const stockIn = (daysBack: number, task_id: number, quantity: number, unit_price: number) =>
    callAction(daysBack, outputs.task_inbound, {
      task_id,
      op_type: moveDirections.forward,
      warehouse_id: mainWarehouse,
      employee_id: employeeId('韩冬'),
      quantity,
      unit_price,
    })

  callAction(28, tasks.task_cancel, {
    task_id: plan(30, '美术课材料包', 50, 10, { remark: '学校改了日期,重新计划' }),
  })

  const fair = start.first(project, { project_name: '南山小学美术节' })!.id
  const school = { project_id: fair, remark: '美术节现场发放', ...picture('school.jpg', '材料包摆放图.jpg') }
  const first = plan(26, '美术课材料包', 30, 8, school)
  issue(25, first)
  report(24, first, '裁纸', [30, 0]).end()
  report(23, first, '分装', [18, 0], [12, 0]).end()
  report(22, first, '抽检', [30, 0, 2.5]).end()
  use(22, first, 1)
  inspect(21, first, { qualified_quantity: 30 })
  stockIn(21, first, 30, 13.5)
  callAction(20, tasks.task_complete, { task_id: first })

  const second = plan(9, '新年手账礼盒', 40, 14, { is_in_order: 1, ...picture('shop.jpg', '礼盒样品.jpg') })
  issue(8, second)
  report(6, second, '分装', [14, 1], [11, 0])
  use(6, second, 0.6, 2)
  inspect(5, second, { qualified_quantity: 20, waste_quantity: 1 })
  stockIn(5, second, 15, 6.8)

  // From now on, tasks need approval.
  const approver = { user_id: administrator.user.id, user_name: '', audit_user_group_id: 0 }
  const approvers = {
    is_one_approve: requiredApprovers.one,
    audit_mode: auditModes.wholeBook,
    audit_user_list: [approver],
  }
  bookOn(daysAgo(4)).save(auditSetting, { workflow_type: task.approvalCode, ...approvers })
  plan(2, '美术课材料包', 3, 12, { unit: '箱', remark: '向日葵幼儿园订货' })
  plan(1, '新年手账礼盒', 60, 20, { status: taskStates.draft, remark: '等客户确认数量' })

  const printer = start.first(counterparty, { customer_name: '星河印刷' })!.id
  const planPrinting = (
    daysBack: number,
    task_name: string,
    quantity: number,
    extraFields: object = {},
  ): number =>
    callAction(daysBack, outsourcing.outsourcing_save, {
      task_id: 0,
      task_name,
      payee_id: printer,
      planned_completion_date: daysAgo(daysBack - 12),
      product_data: [{ ...line('印花纸箱', quantity), unit_price: 0.8, amount: 0.8 * quantity }],
      status: taskStates.awaitingApproval,
      ...extraFields,
    }).id
  const boxes = planPrinting(15, '纸箱印青禾标志', 100)
  callAction(15, materials.task_material_save, { task_id: boxes, ...line('瓦楞纸箱', 100) })
  issue(14, boxes)
  const [printed] = callAction(0, outsourcing.get_outsourcing_product_list, { task_id: boxes }).ProductList
  const { id } = printed!
  callAction(7, outsourcing.outsourcing_acceptance_save, {
    task_id: boxes,
    product_data: [{ id, qualified_quantity: 58, unqualified_quantity: 2 }],
  })
  callAction(7, outsourcing.outsourcing_inbound, {
    task_id: boxes,
    op_type: moveDirections.forward,
    warehouse_id: mainWarehouse,
    remark: '首批到货',
    product_data: [
      {
        id,
        inbound_quantity: 58,
        unit_price: 2.2,
      },
    ],
  })
  const categoryId = (category_type: string, category_name: string) =>
    start.first(category, { category_type, category_name })!.id
  const sponsor_id = categoryId('sponsor', '公司')
  saveBill(contextOn(daysAgo(14)), billSides.expenditure, {
    money: 30,
    date: daysAgo(14),
    detail: '[委外加工]制版定金',
    payee_id: printer,
    category_id: categoryId('expendituretype', '其他支出'),
    sponsor_id,
    paytype_id: start.first(account)!.id,
    relation_id: boxes,
    relation_type: billRelationTypes.outsourcing,
  })
  saveDebt(contextOn(daysAgo(7)), debtSides.payable, {
    amount: 50,
    date: daysAgo(7),
    account_period: daysAgo(-23),
    remark: '[委外加工]印刷尾款',
    payee_id: printer,
    category_id: categoryId('payabletype', '其他应付'),
    relation_id: boxes,
    relation_type: debtRelationTypes.outsourcing,
  })
  planPrinting(1, '帆布袋打样', 5, { status: taskStates.draft, remark: '先看样品' })

  const quick = callAction(4, quickTasks.rapid_task_save, {
    task_id: 0,
    task_name: '周末市集加做礼盒',
    date: daysAgo(4),
    ...picture('shop.jpg', '礼盒样品.jpg'),
    status: taskStates.running,
    material_data: [line('礼品袋', 10), line('中性笔', 20), line('拉菲草', 2)],
    product_data: [line('新年手账礼盒', 10)],
  }).id
  const out = callAction(0, quickTasks.get_rapid_task_material_list, { task_id: quick }).MaterialList
  callAction(4, quickTasks.rapid_task_outbound, {
    task_id: quick,
    warehouse_id: mainWarehouse,
    material_data: out.map(({ id, quantity }) => ({
      id,
      outbound_quantity: quantity,
    })),
  })
  const [box] = callAction(0, quickTasks.get_rapid_task_product_list, { task_id: quick }).ProductList
  callAction(3, quickTasks.rapid_task_inbound, {
    task_id: quick,
    warehouse_id: mainWarehouse,
    remark: '先做一半',
    product_data: [
      {
        id: box!.id,
        inbound_quantity: 5,
      },
    ],
  })

  // The work for the first task is paid. Later work is on no wage sheet yet.
  const unpaidWork = (charging_type: ChargingType) =>
    callAction(0, wages.get_process_execution_employee, {
      charging_type,
      status: workStatuses.unpaid,
      pageSize: 100,
    })
      .EmployeeList.filter(({ task_id }) => task_id === first)
      .map((work) => ({ ...work, piece_quantity: work.qualified_quantity, unit_price: work.wage }))
  const sheetFields = { project_id: fair, remark: '美术节材料包' }
  callAction(16, wages.piecework_save, {
    ...sheetFields,
    piecework_date: daysAgo(16),
    employee_data: unpaidWork(1),
  })
  callAction(16, wages.timework_save, {
    ...sheetFields,
    timework_date: daysAgo(16),
    employee_data: unpaidWork(2),
  })
}
