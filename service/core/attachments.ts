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

const maxAttachments = 200

const splitList = (list: unknown) => (list === undefined || list === '' ? [] : String(list).split(','))

/** A field for the files of a record. Requests send them as four comma-separated lists, such as `attach_filepath`. */
export const attachments: Field<Attachment[]> = {
  default: [],
  parse(value) {
    const files = value as Attachment[]
    if (files.length > maxAttachments) refuse(`附件不能超过${maxAttachments}个`)
    return files
  },
  fromRequest(request) {
    if (request.attach_filepath === undefined) return
    const [ids, names, sizes] = [request.attach_id, request.attach_filename, request.attach_filesize].map(
      splitList,
    )
    return splitList(request.attach_filepath).map((file_path, index) => ({
      attach_id: Number(ids![index]) || 0,
      file_name: names![index] ?? '',
      file_path,
      file_size: Number(sizes![index]) || 0,
      file_ext: extname(file_path).slice(1).toLowerCase(),
    }))
  },
}
