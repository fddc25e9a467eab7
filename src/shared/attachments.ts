/** Where lists find a stored picture in their size. */
export const smallPath = (path: string) => (path.startsWith('/files/') ? `${path}?small` : path)

/** A file of a record, as services send it. */
export interface AttachRecord {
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
  /** Where it is stored; empty while its upload is unfinished or has failed. */
  url: string
  attach_id: number | string
}
export interface AttachedFile extends AttachedPicture {
  type: 'waiting' | 'loading' | 'success' | 'fail'
  /** In percent. */
  progress: number
}

/** What a form holds of its record's files. */
export interface Attached {
  pictures: AttachedPicture[]
  files: AttachedFile[]
}

export const isPicture = ({ file_ext }: Pick<AttachRecord, 'file_ext'>) =>
  ['gif', 'jpg', 'jpeg', 'png', 'bmp'].includes(file_ext)

/** The files of a loaded record for its form; without a list those of a new record. */
export function splitAttachments(list?: AttachRecord[] | null): Attached {
  const attached: Attached = { pictures: [], files: [] }
  for (const record of list ?? []) {
    const { file_name: name, file_size: size, file_path: url, attach_id } = record
    if (isPicture(record)) attached.pictures.push({ name, size, url, attach_id })
    else attached.files.push({ name, size, url, attach_id, type: 'success', progress: 100 })
  }
  return attached
}

/** Why the form cannot be saved yet; '' when every file is stored. */
export function unfinishedUpload({ pictures, files }: Attached) {
  const picture = pictures.findIndex(({ url }) => !url)
  if (picture >= 0) return `第${picture + 1}张图片正在上传中,请稍等...`
  const file = files.findIndex(({ type }) => type !== 'success')
  return file >= 0 ? `第${file + 1}文件正在上传中,请稍等...` : ''
}

interface JoinOptions {
  /** Sends stored pictures with the ids they have, not with 0. */
  pictureIds?: boolean
  /** Leaves the other files out. */
  picturesOnly?: boolean
}

/** The four lists with which a record is saved, pictures first. */
export function joinAttachments(
  { pictures, files }: Attached,
  { pictureIds, picturesOnly }: JoinOptions = {},
) {
  const all = [
    ...pictures.map((picture) => (pictureIds ? picture : { ...picture, attach_id: 0 })),
    ...(picturesOnly ? [] : files),
  ]
  return {
    attach_id: all.map(({ attach_id }) => attach_id).join(),
    // A comma would shift the names that follow.
    attach_filename: all.map(({ name }) => name.replaceAll(',', '，')).join(),
    attach_filepath: all.map(({ url }) => url).join(),
    attach_filesize: all.map(({ size }) => size).join(),
  }
}
