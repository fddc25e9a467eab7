import { type Actions, signedInAction } from '../../actions'
import { refuse } from '../../core'

export const FinanceService = {
  UploadAttach: signedInAction((_, { file }) => ({ AttachPath: file?.path ?? refuse('请选择要上传的文件') })),
} satisfies Actions
