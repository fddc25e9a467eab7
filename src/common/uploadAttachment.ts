import type { Reply } from './serviceClient'
import { appAccount, appPassword, FinanceServiceUrl } from '@/shared/services'
import { getEncryptKey, getGlobalUserInfo } from './session'

/**
 * Uploads a file. Resolves with the service's reply, also if the service refuses the file, or with null if there is no valid
 * reply. `uploadedPath(reply)` returns the path of the stored file, or '' if the upload failed.
 */
export function uploadAttachment(file: File, onProgress?: (percent: number) => void) {
  const form = new FormData()
  form.append('action', 'UploadAttach')
  form.append('appAccount', appAccount)
  form.append('appPassword', appPassword)
  form.append('userId', String(getGlobalUserInfo()?.UserId ?? ''))
  form.append('encryptKey', getEncryptKey())
  form.append('attach', file, file.name)

  return new Promise<Reply | null>((done) => {
    const request = new XMLHttpRequest() // fetch reports no upload progress
    request.open('POST', FinanceServiceUrl)
    request.upload.addEventListener('progress', ({ loaded, total }) =>
      onProgress?.(Math.floor((loaded / total) * 100)),
    )
    request.addEventListener('loadend', () => {
      console.log('UploadAttach', request.responseText)
      done(request.status === 200 ? parseReply(request.responseText) : null)
    })
    request.send(form)
  })
}

/** Returns null if the text isn't valid JSON. */
function parseReply(text: string): Reply | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Returns the path of the stored file from the reply to its upload, or '' if the upload failed. */
export const uploadedPath = (reply: Reply | null) =>
  reply?.ReturnValue === 'true' ? String(reply.AttachPath ?? '') : ''
