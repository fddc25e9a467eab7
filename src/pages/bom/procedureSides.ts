import type { Flag } from '@/shared/flagNames'

/** Whoever shows a bill of materials, or counts what it holds. */
const bomFlags: Flag[] = [
  'sync_mrp_goods_bom_detail',
  'sync_mrp_goods_bom_procedure_list',
  'sync_mrp_goods_bom_manage',
]

/** Procedures of the library, and those that a product has of its own. */
export const procedureSides = {
  library: {
    id: 'process_id',
    get: 'get_process_info',
    save: 'process_save',
    saved: ['sync_mrp_procedure', 'sync_mrp_procedure_select'] as Flag[],
    remove: 'process_delete',
    removed: ['sync_mrp_procedure'] as Flag[],
    editor: 'mrpAddProcedure',
  },
  bom: {
    id: 'bom_process_id',
    get: 'get_bom_process_info',
    save: 'bom_process_save',
    saved: bomFlags,
    remove: 'bom_process_delete',
    removed: bomFlags,
    editor: 'mrpAddGoodsBomProcedure',
  },
} as const
export type ProcedureSide = (typeof procedureSides)[keyof typeof procedureSides]
