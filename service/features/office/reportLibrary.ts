import { builtInField } from '../../records/office/formTemplates'

// Report templates that come with the app. A company copies them to make its own.

export const reportLibrary = [
  {
    id: 1,
    module_name: '日报',
    icon: '/static/navbar/hb_2.png',
    field_list: [
      builtInField(101, '今日完成', 'textarea', { comment: '做了什么,结果如何' }),
      builtInField(102, '明日计划', 'textarea'),
      builtInField(103, '需要协助', 'textarea', { is_required: 0 }),
      builtInField(104, '现场照片', 'multi-pic', { is_required: 0 }),
    ],
  },
  {
    id: 2,
    module_name: '周报',
    icon: '/static/navbar/hb_3.png',
    field_list: [
      builtInField(201, '起止日期', 'date-range'),
      builtInField(202, '本周总结', 'textarea'),
      builtInField(203, '本周销售额', 'decimal', { is_required: 0 }),
      builtInField(204, '下周计划', 'textarea'),
      builtInField(205, '附表', 'file', { is_required: 0 }),
    ],
  },
  {
    id: 3,
    module_name: '客户拜访',
    icon: '/static/navbar/hb_4.png',
    field_list: [
      builtInField(301, '客户名称', 'single-text'),
      builtInField(302, '拜访日期', 'date'),
      builtInField(303, '拜访方式', 'select', { item_option: '上门,电话,微信' }),
      builtInField(304, '聊到的产品', 'checkbox', {
        item_option: '花材,咖啡豆,办公用品,其他',
        is_required: 0,
      }),
      builtInField(305, '拜访结果', 'textarea'),
      builtInField(306, '门头照片', 'single-pic', { is_required: 0 }),
    ],
  },
  {
    id: 4,
    module_name: '门店巡检',
    icon: '/static/navbar/hb_5.png',
    field_list: [
      builtInField(401, '门店', 'single-text'),
      builtInField(402, '陈列与卫生', 'select', { item_option: '良好,一般,需整改' }),
      builtInField(403, '缺货品种数', 'number', { is_required: 0 }),
      builtInField(404, '现场照片', 'multi-pic'),
      builtInField(405, '照片需包含门头、货架和收银台', 'text-block', { is_required: 0 }),
    ],
  },
]
