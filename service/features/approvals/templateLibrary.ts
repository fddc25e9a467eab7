import { builtInField } from '../../records/office/formTemplates'

/** The built-in templates of approval forms. A company copies them into its own. */
export const templateLibrary = [
  {
    id: 1,
    module_name: '请假申请',
    icon: '/static/navbar/hb_1.png',
    field_list: [
      builtInField(101, '请假类型', 'select', { item_option: '事假,病假,年假,调休,婚假,产假,其他' }),
      builtInField(102, '请假时间', 'date-range'),
      builtInField(103, '请假天数', 'number', { comment: '不足一天请填写小数' }),
      builtInField(104, '请假事由', 'textarea'),
      builtInField(105, '证明材料', 'multi-pic', { is_required: 0 }),
    ],
  },
  {
    id: 2,
    module_name: '采购申请',
    icon: '/static/navbar/hb_7.png',
    field_list: [
      builtInField(201, '采购事由', 'single-text'),
      builtInField(202, '采购明细', 'textarea', { comment: '名称、规格和数量' }),
      builtInField(203, '预计金额', 'decimal'),
      builtInField(204, '期望到货日期', 'date', { is_required: 0 }),
      builtInField(205, '报价单', 'file', { is_required: 0 }),
    ],
  },
  {
    id: 3,
    module_name: '用章申请',
    icon: '/static/navbar/hb_12.png',
    field_list: [
      builtInField(301, '印章类型', 'checkbox', { item_option: '公章,合同章,财务章,法人章' }),
      builtInField(302, '用章文件', 'single-text'),
      builtInField(303, '文件附件', 'file', { is_required: 0 }),
      builtInField(304, '说明', 'textarea', { is_required: 0 }),
    ],
  },
  {
    id: 4,
    module_name: '外出申请',
    icon: '/static/navbar/hb_6.png',
    field_list: [
      builtInField(401, '外出时间', 'date-range'),
      builtInField(402, '外出地点', 'single-text'),
      builtInField(403, '外出事由', 'textarea'),
    ],
  },
]
