import type { Flag } from '@/shared/flagNames'

/** Reload flags of the pages that show a bill of materials or count its parts. */
const bomFlags: Flag[] = [
  'sync_mrp_goods_bom_detail',
  'sync_mrp_goods_bom_procedure_list',
  'sync_mrp_goods_bom_manage',
]

/** What differs between procedures in the library and those in a product's bill of materials. */
export const procedureConfigs = {
  library: {
    idField: 'process_id',
    loadAction: 'get_process_info',
    saveAction: 'process_save',
    savedFlags: ['sync_mrp_procedure', 'sync_mrp_procedure_select'] as Flag[],
    deleteAction: 'process_delete',
    deletedFlags: ['sync_mrp_procedure'] as Flag[],
    formPage: 'mrpAddProcedure',
  },
  bom: {
    idField: 'bom_process_id',
    loadAction: 'get_bom_process_info',
    saveAction: 'bom_process_save',
    savedFlags: bomFlags,
    deleteAction: 'bom_process_delete',
    deletedFlags: bomFlags,
    formPage: 'mrpAddGoodsBomProcedure',
  },
} as const
export type ProcedureConfig = (typeof procedureConfigs)[keyof typeof procedureConfigs]
