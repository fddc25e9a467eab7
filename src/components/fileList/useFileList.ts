import { type Ref, reactive } from 'vue'
import type { AttachedFile } from '@/shared/attachments'
import { uploadedPath, uploadAttachment } from '@/common/uploadAttachment'
import { toast } from '@/shell/messages'

const maxMegabytes = 100

/**
 * Returns functions that add files to `files` and remove them.
 * - `add(newFiles)`: adds and uploads files. Resolves when all uploads have succeeded or failed.
 * - `remove(entry)`: removes a file, also one whose upload has failed.
 * `add` skips files whose name is already in the list. It refuses files above 100 MB, and more than `limit()` files, with a
 * message.
 */
export function useFileList(files: Ref<AttachedFile[]>, limit: () => number, upload = uploadAttachment) {
  function add(newFiles: File[]) {
    const all = [...files.value]
    const added = new Map<AttachedFile, File>()
    for (const file of newFiles) {
      const isListed = all.some(({ name }) => name === file.name)
      if (isListed) continue
      if (all.length >= limit()) {
        toast(`最多可上传${limit()}个文件`)
        break
      }
      if (file.size > maxMegabytes * 1024 * 1024) {
        toast(`${file.name}超过${maxMegabytes}M,无法上传`)
        continue
      }
      const entry = reactive<AttachedFile>({
        name: file.name,
        size: file.size / 1024,
        url: '',
        attach_id: 0,
        type: 'loading',
        progress: 0,
      })
      all.push(entry)
      added.set(entry, file)
    }
    files.value = all
    return Promise.all([...added].map(([entry, file]) => send(entry, file)))
  }

  async function send(entry: AttachedFile, file: File) {
    const reply = await upload(file, (percent) => (entry.progress = percent))
    entry.url = uploadedPath(reply)
    entry.type = entry.url ? 'success' : 'fail'
    entry.progress = entry.url ? 100 : 0
    const isRefused = reply && reply.ReturnValue !== 'true'
    const isStillListed = files.value.includes(entry)
    if (isRefused && isStillListed) toast(reply.ReturnMessage)
  }

  const remove = (entry: AttachedFile) => (files.value = files.value.filter((other) => other !== entry))
  return { add, remove }
}
