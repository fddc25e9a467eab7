import { loadOnDemand } from '../loadOnDemand'
import { chooseFiles } from './files'

/** Lets the user choose pictures from the album, or take one. With `max` above 1, several can be chosen at once. */
export const choosePictures = (max = 1) =>
  // With these types listed, phones convert their own formats (HEIC) to JPEG.
  chooseFiles({ accept: 'image/jpeg,image/png,image/gif,image/bmp', multiple: max > 1 })

/** Long screenshots keep at least this width, in pixels, so that they stay readable. */
const minWidth = 600

/**
 * Resolves with a compressed copy of a picture. GIFs stay unchanged. Rejects if the picture can't be decoded.
 * - `quality`: from 0 to 100.
 * - `height`: the greatest height in pixels. Long pictures may be higher, so that they stay readable.
 */
export async function compressPicture(file: File, { quality = 80, height = 1800 } = {}) {
  if (file.type === 'image/gif') return file // the result would not be animated
  const picture = await readPicture(file)
  const scale = Math.min(1, Math.max(height / picture.naturalHeight, minWidth / picture.naturalWidth))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.naturalWidth * scale)
  canvas.height = Math.round(picture.naturalHeight * scale)
  const type = file.type === 'image/png' ? file.type : 'image/jpeg'
  const context = canvas.getContext('2d')!
  if (type === 'image/jpeg') {
    context.fillStyle = '#fff' // JPEG has no transparency: it would turn black
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality / 100))
  if (!blob) throw new Error(`${file.name}: the picture could not be compressed`)
  const isSmaller = scale < 1 || blob.size < file.size
  if (type === file.type) return isSmaller ? new File([blob], file.name, { type }) : file
  // The service recognizes pictures by the extension of the file name.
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

/** Shows pictures full screen, starting with the picture at `startIndex`. */
export async function previewPictures(urls: string[], startIndex = 0) {
  const preview = await loadOnDemand(() => import('./preview'))
  preview?.showImagePreview({ images: urls, startPosition: startIndex, closeable: true })
}
