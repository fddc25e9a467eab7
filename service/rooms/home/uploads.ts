import { type Actions, everybody } from '../../actions'
import { refuse } from '../../books'

export const FinanceService = {
  UploadAttach: everybody((_, { file }) => ({ AttachPath: file?.path ?? refuse('请选择要上传的文件') })),
} satisfies Actions
