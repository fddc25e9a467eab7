import { BrowserMultiFormatOneDReader, BrowserMultiFormatReader } from '@zxing/browser'
import { DecodeHintType } from '@zxing/library'
import { compressPicture } from './pictures'

/** Creates a reader for barcodes and, unless `barcodes` is true, for QR and other 2D codes. */
const createReader = (barcodes = false, hints?: Map<DecodeHintType, unknown>) =>
  new (barcodes ? BrowserMultiFormatOneDReader : BrowserMultiFormatReader)(hints, {
    delayBetweenScanAttempts: 100,
  })

/**
 * Shows the rear camera in a video element and calls `onRead` with the text of each barcode or QR code that it sees. With
 * `barcodes`, ignores QR codes. Resolves with an object whose `stop()` turns the camera off.
 */
export function readCodesFromCamera(
  video: HTMLVideoElement,
  onRead: (text: string) => void,
  barcodes?: boolean,
) {
  const size = { width: { ideal: 1280 }, height: { ideal: 720 } }
  return createReader(barcodes).decodeFromConstraints(
    { video: { facingMode: 'environment', ...size } },
    video,
    (result) => result && onRead(result.getText()),
  )
}

/** Returns the text of the barcode or QR code in a picture, or '' if there is none. With `barcodes`, ignores QR codes. */
export async function readCodeFromPicture(picture: File, barcodes?: boolean) {
  const compressed = await compressPicture(picture).catch(() => null)
  if (!compressed) return ''
  const url = URL.createObjectURL(compressed)
  try {
    const reader = createReader(barcodes, new Map([[DecodeHintType.TRY_HARDER, true]]))
    return (await reader.decodeFromImageUrl(url)).getText()
  } catch {
    return ''
  } finally {
    URL.revokeObjectURL(url)
  }
}
