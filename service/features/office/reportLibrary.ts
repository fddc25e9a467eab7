import { question } from '../../records/office/typedForms'

// Templates of work reports that come with the app. A company makes its own from them.

export const reportLibrary = [
  {
    id: 1,
    module_name: '日报',
    icon: '/static/navbar/hb_2.png',
    field_list: [
      question(101, '今日完成', 'textarea', { comment: '做了什么,结果如何' }),
      question(102, '明日计划', 'textarea'),
      question(103, '需要协助', 'textarea', { is_required: 0 }),
      question(104, '现场照片', 'multi-pic', { is_required: 0 }),
    ],
  },
  {
    id: 2,
    module_name: '周报',
    icon: '/static/navbar/hb_3.png',
    field_list: [
      question(201, '起止日期', 'date-range'),
      question(202, '本周总结', 'textarea'),
      question(203, '本周销售额', 'decimal', { is_required: 0 }),
      question(204, '下周计划', 'textarea'),
      question(205, '附表', 'file', { is_required: 0 }),
    ],
  },
  {
    id: 3,
    module_name: '客户拜访',
    icon: '/static/navbar/hb_4.png',
    field_list: [
      question(301, '客户名称', 'single-text'),
      question(302, '拜访日期', 'date'),
      question(303, '拜访方式', 'select', { item_option: '上门,电话,微信' }),
      question(304, '聊到的产品', 'checkbox', { item_option: '花材,咖啡豆,办公用品,其他', is_required: 0 }),
      question(305, '拜访结果', 'textarea'),
      question(306, '门头照片', 'single-pic', { is_required: 0 }),
    ],
  },
  {
    id: 4,
    module_name: '门店巡检',
    icon: '/static/navbar/hb_5.png',
    field_list: [
      question(401, '门店', 'single-text'),
      question(402, '陈列与卫生', 'select', { item_option: '良好,一般,需整改' }),
      question(403, '缺货品种数', 'number', { is_required: 0 }),
      question(404, '现场照片', 'multi-pic'),
      question(405, '照片需包含门头、货架和收银台', 'text-block', { is_required: 0 }),
    ],
  },
]
