import { BrowserMultiFormatOneDReader, BrowserMultiFormatReader } from '@zxing/browser'
import { DecodeHintType } from '@zxing/library'
import { compressPicture } from './pictures'

/** Reads barcodes, and QR and other square codes unless `barcodes` leaves them out. */
const codeReader = (barcodes = false, hints?: Map<DecodeHintType, unknown>) =>
  new (barcodes ? BrowserMultiFormatOneDReader : BrowserMultiFormatReader)(hints, {
    delayBetweenScanAttempts: 100,
  })

/** Shows the camera behind the device in the video and reports every code that it reads. */
export function readFromCamera(video: HTMLVideoElement, read: (text: string) => void, barcodes?: boolean) {
  const size = { width: { ideal: 1280 }, height: { ideal: 720 } }
  return codeReader(barcodes).decodeFromConstraints(
    { video: { facingMode: 'environment', ...size } },
    video,
    (result) => result && read(result.getText()),
  )
}

/** The text of the code on a picture; '' when there is none. */
export async function readFromPicture(picture: File, barcodes?: boolean) {
  const light = await compressPicture(picture).catch(() => null)
  if (!light) return ''
  const address = URL.createObjectURL(light)
  try {
    const reader = codeReader(barcodes, new Map([[DecodeHintType.TRY_HARDER, true]]))
    return (await reader.decodeFromImageUrl(address)).getText()
  } catch {
    return ''
  } finally {
    URL.revokeObjectURL(address)
  }
}
