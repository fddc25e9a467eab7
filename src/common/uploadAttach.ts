import type { Reply } from './serviceClient'
import { appAccount, appPassword, FinanceServiceUrl } from '@/shared/services'
import { getEncryptKey, getGlobalUserInfo } from './session'

/** Stores one file with the finance service. Its reply holds `AttachPath`; null when none came. */
export function uploadAttach(file: File, progress?: (percent: number) => void) {
  const form = new FormData()
  form.append('action', 'UploadAttach')
  form.append('appAccount', appAccount)
  form.append('appPassword', appPassword)
  form.append('userId', String(getGlobalUserInfo()?.UserId ?? ''))
  form.append('encryptKey', getEncryptKey())
  form.append('attach', file, file.name)

  return new Promise<Reply | null>((done) => {
    const request = new XMLHttpRequest() // fetch tells nothing of what has been sent so far
    request.open('POST', FinanceServiceUrl)
    request.upload.addEventListener('progress', ({ loaded, total }) =>
      progress?.(Math.floor((loaded / total) * 100)),
    )
    request.addEventListener('loadend', () => {
      console.log('UploadAttach', request.responseText)
      done(request.status === 200 ? parse(request.responseText) : null)
    })
    request.send(form)
  })
}

function parse(text: string): Reply | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Where the file was stored; '' when it was not. */
export const storedPath = (reply: Reply | null) =>
  reply?.ReturnValue === 'true' ? String(reply.AttachPath ?? '') : ''
