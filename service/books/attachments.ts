import { extname } from 'node:path'
import type { Field } from './fields'
import { refuse } from './refusal'

export interface Attachment {
  attach_id: number
  file_name: string
  file_path: string
  /** In KB. */
  file_size: number
  file_ext: string
}

const most = 200

const split = (list: unknown) => (list === undefined || list === '' ? [] : String(list).split(','))

/** A record's files: saved as four comma-joined lists, read back as `attach_list`. */
export const attachments: Field<Attachment[]> = {
  empty: [],
  read(value) {
    const files = value as Attachment[]
    if (files.length > most) refuse(`附件不能超过${most}个`)
    return files
  },
  gather(request) {
    if (request.attach_filepath === undefined) return
    const [ids, names, sizes] = [request.attach_id, request.attach_filename, request.attach_filesize].map(
      split,
    )
    return split(request.attach_filepath).map((file_path, index) => ({
      attach_id: Number(ids![index]) || 0,
      file_name: names![index] ?? '',
      file_path,
      file_size: Number(sizes![index]) || 0,
      file_ext: extname(file_path).slice(1).toLowerCase(),
    }))
  },
}
