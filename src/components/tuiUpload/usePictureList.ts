import { onScopeDispose, reactive, ref } from 'vue'
import { uploadedPath, uploadAttachment } from '@/common/uploadAttachment'
import { compressPicture } from '@/shell/device/pictures'
import { toast } from '@/shell/messages'

export interface Picture {
  key: number
  /** URL to display: the compressed file once it exists, or the stored picture. */
  previewUrl: string
  /** 1 uploaded, 2 uploading, 3 failed. */
  status: '1' | '2' | '3'
  /** Path of the stored picture. Empty until the upload is done. */
  path: string
  /** In whole KB. */
  size: number | string
  name: string
  id: number | string
  file?: File
}

/** The pictures as pages receive them: parallel lists, and one status for all (1 uploaded, 2 uploading, 3 failed). */
export interface PictureLists {
  status: 1 | 2 | 3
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

  function report() {
    const all = pictures.value
    const any = (status: string) => all.some((picture) => picture.status === status)
    onChange({
      status: any('2') ? 2 : any('3') ? 3 : 1,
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
        status: '2',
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
      else picture.status = '3'
    }
    report()
    await Promise.all(uploads)
  }

  async function send(picture: Picture) {
    if (!isListed(picture)) return
    const path = uploadedPath(await upload(picture.file!))
    if (!isListed(picture)) return
    picture.path = path
    picture.status = path ? '1' : '3'
    report()
  }

  /** Uploads a failed picture again. */
  async function retry(picture: Picture) {
    if (picture.status !== '3') return
    picture.status = '2'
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
      status: '1',
      path,
      size: sizes[index] ?? 0,
      name: names[index] ?? '',
      id: ids[index] ?? 0,
    }))
  }

  return { pictures, add, retry, remove, load, report }
}
