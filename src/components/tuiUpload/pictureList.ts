import { onScopeDispose, reactive, ref } from 'vue'
import { uploadedPath, uploadAttachment } from '@/common/uploadAttachment'
import { compressPicture } from '@/shell/device/pictures'
import { toast } from '@/shell/messages'

export interface Picture {
  key: number
  /** What is shown: the compressed file, once there is one; or the stored picture. */
  shown: string
  /** 1 done, 2 uploading, 3 failed. */
  status: '1' | '2' | '3'
  /** Where it is stored; empty until then. */
  path: string
  /** In whole KB. */
  size: number | string
  name: string
  id: number | string
  file?: File
}

/** The uploader's pictures as a page gets them: lists in one order, and the state of them all. */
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
  changed: (lists: PictureLists) => void
  compress?: (file: File) => Promise<File>
  upload?: typeof uploadAttachment
}

let lastKey = 0

/** Pictures on their way to the service, the newest first. Late outcomes of deleted ones are dropped. */
export function usePictureList({
  limit,
  changed,
  compress = compressPicture,
  upload = uploadAttachment,
}: Options) {
  const pictures = ref<Picture[]>([])
  const holds = (picture: Picture) => pictures.value.includes(picture)

  function report() {
    const all = pictures.value
    const any = (status: string) => all.some((picture) => picture.status === status)
    changed({
      status: any('2') ? 2 : any('3') ? 3 : 1,
      imgArr: all.map(({ path }) => path),
      imgSizeArr: all.map(({ size }) => size),
      imgNameArr: all.map(({ name }) => name),
      imgIdArr: all.map(({ id }) => id),
    })
  }

  function show(picture: Picture, file: File) {
    forget(picture)
    picture.file = file
    picture.shown = URL.createObjectURL(file)
  }
  const forget = ({ file, shown }: Picture) => file && URL.revokeObjectURL(shown)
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
        shown: '',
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

    // One by one, and shown only then: nine photos as they were taken are more than a small phone can hold.
    for (const picture of added) {
      const light = await compress(picture.file!).catch(() => null)
      if (!holds(picture)) continue
      show(picture, light ?? picture.file!)
      if (!light) picture.status = '3'
      picture.size = Math.floor(picture.file!.size / 1024)
    }
    report()
    await Promise.all(added.filter(({ status }) => status === '2').map(send))
  }

  async function send(picture: Picture) {
    if (!holds(picture)) return
    const path = uploadedPath(await upload(picture.file!))
    if (!holds(picture)) return
    picture.path = path
    picture.status = path ? '1' : '3'
    report()
  }

  /** Sends a failed picture once more. */
  async function again(picture: Picture) {
    if (picture.status !== '3') return
    picture.status = '2'
    report()
    await send(picture)
    report()
  }

  function remove(index: number) {
    pictures.value.splice(index, 1).forEach(forget)
  }

  /** Replaces everything with stored pictures and reports nothing. */
  function load(paths: string[], names: string[], sizes: (number | string)[], ids: (number | string)[]) {
    pictures.value.forEach(forget)
    pictures.value = paths.map((path, place) => ({
      key: ++lastKey,
      shown: path,
      status: '1',
      path,
      size: sizes[place] ?? 0,
      name: names[place] ?? '',
      id: ids[place] ?? 0,
    }))
  }

  return { pictures, add, again, remove, load, report }
}
