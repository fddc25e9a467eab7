import { fetchCode } from '../code'
import { chooseFiles } from './files'

/** Lets the user take pictures from the album or the camera. */
export const choosePictures = (most = 1) =>
  // Naming the kinds makes phones hand over their own formats as JPEG.
  chooseFiles({ accept: 'image/jpeg,image/png,image/gif,image/bmp', multiple: most > 1 })

/** No long screenshot is made narrower than this: nobody could read it. */
const readable = 600

/** Makes a picture lighter: at most `height` pixels high unless it is a long one, never enlarged. */
export async function compressPicture(file: File, { quality = 80, height = 1800 } = {}) {
  if (file.type === 'image/gif') return file // its movement would be lost
  const picture = await readPicture(file)
  const scale = Math.min(1, Math.max(height / picture.naturalHeight, readable / picture.naturalWidth))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.naturalWidth * scale)
  canvas.height = Math.round(picture.naturalHeight * scale)
  const type = file.type === 'image/png' ? file.type : 'image/jpeg'
  const context = canvas.getContext('2d')!
  if (type === 'image/jpeg') {
    context.fillStyle = '#fff' // what was transparent would turn black
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality / 100))
  if (!blob) throw new Error(`${file.name}: the picture could not be compressed`)
  if (type === file.type)
    return scale < 1 || blob.size < file.size ? new File([blob], file.name, { type }) : file
  // By the ending of its name a stored file is told to be a picture.
  return new File([blob], `${file.name.replace(/\.\w+$/, '')}.jpg`, { type })
}

async function readPicture(file: File) {
  const picture = new Image()
  picture.src = URL.createObjectURL(file)
  try {
    await picture.decode()
    return picture
  } finally {
    URL.revokeObjectURL(picture.src)
  }
}

/** Shows pictures full screen, beginning with one of them, round and round. */
export async function previewPictures(images: string[], startPosition = 0) {
  const code = await fetchCode(() => import('./preview'))
  code?.showImagePreview({ images, startPosition, closeable: true })
}
