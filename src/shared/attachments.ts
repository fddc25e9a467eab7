/** Returns the path of the thumbnail of a stored picture, for lists. */
export const thumbnailPath = (path: string) => (path.startsWith('/files/') ? `${path}?small` : path)

/** An attachment of a record, as services send it. */
export interface AttachmentRecord {
  attach_id: number | string
  file_name: string
  file_path: string
  /** In KB. */
  file_size: number | string
  file_ext: string
}

export interface AttachedPicture {
  name: string
  size: number | string
  /** Path of the stored file. Empty during the upload and after a failed one. */
  url: string
  attach_id: number | string
}
export interface AttachedFile extends AttachedPicture {
  type: 'waiting' | 'loading' | 'success' | 'fail'
  /** Progress of the upload in percent. */
  progress: number
}

/** The attachments that a form edits. Pictures and other files are separate lists. */
export interface FormAttachments {
  pictures: AttachedPicture[]
  files: AttachedFile[]
}

export const isPicture = ({ file_ext }: Pick<AttachmentRecord, 'file_ext'>) =>
  ['gif', 'jpg', 'jpeg', 'png', 'bmp'].includes(file_ext)

/** Splits the attachments of a record into pictures and other files, as its form needs them. */
export function splitAttachments(list?: AttachmentRecord[] | null): FormAttachments {
  const attached: FormAttachments = { pictures: [], files: [] }
  for (const record of list ?? []) {
    const { file_name: name, file_size: size, file_path: url, attach_id } = record
    if (isPicture(record)) attached.pictures.push({ name, size, url, attach_id })
    else attached.files.push({ name, size, url, attach_id, type: 'success', progress: 100 })
  }
  return attached
}

/** Returns an error message if an attachment isn't uploaded yet or its upload has failed, else ''. */
export function uploadError({ pictures, files }: FormAttachments) {
  const pictureIndex = pictures.findIndex(({ url }) => !url)
  if (pictureIndex >= 0) return `第${pictureIndex + 1}张图片正在上传中,请稍等...`
  const fileIndex = files.findIndex(({ type }) => type !== 'success')
  return fileIndex >= 0 ? `第${fileIndex + 1}文件正在上传中,请稍等...` : ''
}

interface JoinOptions {
  /** Sends the ids of stored pictures instead of 0. */
  pictureIds?: boolean
  /** Leaves out files that aren't pictures. */
  picturesOnly?: boolean
}

/**
 * Returns the attachments of a form as request fields: `attach_id`, `attach_filename`, `attach_filepath` and
 * `attach_filesize`. Each field contains one value per attachment, separated by commas.
 * - `pictureIds`: sends the ids of stored pictures. By default, the id of every picture is 0.
 * - `picturesOnly`: leaves out files that aren't pictures.
 */
export function joinAttachments(
  { pictures, files }: FormAttachments,
  { pictureIds, picturesOnly }: JoinOptions = {},
) {
  const sentAttachments = [
    ...pictures.map((picture) => (pictureIds ? picture : { ...picture, attach_id: 0 })),
    ...(picturesOnly ? [] : files),
  ]
  return {
    attach_id: sentAttachments.map(({ attach_id }) => attach_id).join(),
    // A comma inside a name would split it.
    attach_filename: sentAttachments.map(({ name }) => name.replaceAll(',', '，')).join(),
    attach_filepath: sentAttachments.map(({ url }) => url).join(),
    attach_filesize: sentAttachments.map(({ size }) => size).join(),
  }
}
