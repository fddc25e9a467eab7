import { onScopeDispose, reactive, ref } from 'vue'
import { uploadedPath, uploadAttachment } from '@/common/uploadAttachment'
import { compressPicture } from '@/shell/device/pictures'
import { toast } from '@/shell/messages'

/** Status of a picture, and of all pictures of a form together (`status`). */
export const uploadStatuses = { uploaded: 1, uploading: 2, failed: 3 } as const
type UploadStatus = (typeof uploadStatuses)[keyof typeof uploadStatuses]

export interface Picture {
  key: number
  /** URL to display: the compressed file once it exists, or the stored picture. */
  previewUrl: string
  status: UploadStatus
  /** Path of the stored picture. Empty until the upload is done. */
  path: string
  /** In whole KB. */
  size: number | string
  name: string
  id: number | string
  file?: File
}

/** The pictures as pages receive them: parallel lists, and one status for all. */
export interface PictureLists {
  status: UploadStatus
  imgArr: string[]
  imgSizeArr: (number | string)[]
  imgNameArr: string[]
  imgIdArr: (number | string)[]
}

interface Options {
  limit: () => number
  /** Called after every change. */
  onChange: (lists: PictureLists) => void
  compress?: (file: File) => Promise<File>
  upload?: typeof uploadAttachment
}

let lastKey = 0

/**
 * Compresses and uploads pictures, and keeps them in a list, the newest first. `onChange` is called after every change.
 * Results for pictures that were deleted meanwhile are ignored.
 */
export function usePictureList({
  limit,
  onChange,
  compress = compressPicture,
  upload = uploadAttachment,
}: Options) {
  const pictures = ref<Picture[]>([])
  const isListed = (picture: Picture) => pictures.value.includes(picture)

  /** Passes the current pictures to `onChange`. */
  function report() {
    const all = pictures.value
    onChange({
      status: commonStatus(all),
      imgArr: all.map(({ path }) => path),
      imgSizeArr: all.map(({ size }) => size),
      imgNameArr: all.map(({ name }) => name),
      imgIdArr: all.map(({ id }) => id),
    })
  }

  function setFile(picture: Picture, file: File) {
    releasePreview(picture)
    picture.file = file
    picture.previewUrl = URL.createObjectURL(file)
  }
  const releasePreview = ({ file, previewUrl }: Picture) => file && URL.revokeObjectURL(previewUrl)
  onScopeDispose(() => load([], [], [], []), true)

  async function add(files: File[]) {
    const added: Picture[] = []
    for (const file of files) {
      if (pictures.value.length >= limit()) {
        toast(`最多可上传${limit()}张图片`)
        break
      }
      const picture: Picture = reactive({
        key: ++lastKey,
        previewUrl: '',
        status: uploadStatuses.uploading,
        path: '',
        size: 0,
        name: file.name,
        id: 0,
        file,
      })
      pictures.value.unshift(picture)
      added.push(picture)
    }
    if (!added.length) return
    report()

    // Compressed one after the other, and shown only then: nine original photos would exceed the memory of a small phone. Each
    // is uploaded while the next one is compressed.
    const uploads: Promise<void>[] = []
    for (const picture of added) {
      const compressed = await compress(picture.file!).catch(() => null)
      if (!isListed(picture)) continue
      setFile(picture, compressed ?? picture.file!)
      picture.size = Math.floor(picture.file!.size / 1024)
      if (compressed) uploads.push(send(picture))
      else picture.status = uploadStatuses.failed
    }
    report()
    await Promise.all(uploads)
  }

  async function send(picture: Picture) {
    if (!isListed(picture)) return
    const path = uploadedPath(await upload(picture.file!))
    if (!isListed(picture)) return
    picture.path = path
    picture.status = path ? uploadStatuses.uploaded : uploadStatuses.failed
    report()
  }

  /** Uploads a failed picture again. */
  async function retry(picture: Picture) {
    if (picture.status !== uploadStatuses.failed) return
    picture.status = uploadStatuses.uploading
    report()
    await send(picture)
    report()
  }

  function remove(index: number) {
    pictures.value.splice(index, 1).forEach(releasePreview)
  }

  /** Replaces the list with stored pictures, without calling `onChange`. */
  function load(paths: string[], names: string[], sizes: (number | string)[], ids: (number | string)[]) {
    pictures.value.forEach(releasePreview)
    pictures.value = paths.map((path, index) => ({
      key: ++lastKey,
      previewUrl: path,
      status: uploadStatuses.uploaded,
      path,
      size: sizes[index] ?? 0,
      name: names[index] ?? '',
      id: ids[index] ?? 0,
    }))
  }

  return { pictures, add, retry, remove, load, report }
}

function commonStatus(pictures: Picture[]): UploadStatus {
  const { uploading, failed, uploaded } = uploadStatuses
  return [uploading, failed].find((each) => pictures.some(({ status }) => status === each)) ?? uploaded
}
