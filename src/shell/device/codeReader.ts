import { BrowserMultiFormatOneDReader, BrowserMultiFormatReader } from '@zxing/browser'
import { DecodeHintType } from '@zxing/library'
import { compressPicture } from './pictures'

/** Creates a reader for barcodes and, unless `barcodesOnly` is true, for QR and other 2D codes. */
const createReader = (barcodesOnly = false, hints?: Map<DecodeHintType, unknown>) =>
  new (barcodesOnly ? BrowserMultiFormatOneDReader : BrowserMultiFormatReader)(hints, {
    delayBetweenScanAttempts: 100,
  })

/**
 * Shows the rear camera in `video` and calls `onRead` with the text of each barcode or QR code in view. Resolves with an
 * object whose `stop()` turns the camera off. Rejects if the camera can't be used. With `barcodesOnly`, ignores QR codes.
 */
export function readCodesFromCamera(
  video: HTMLVideoElement,
  onRead: (text: string) => void,
  barcodesOnly?: boolean,
) {
  const size = { width: { ideal: 1280 }, height: { ideal: 720 } }
  return createReader(barcodesOnly).decodeFromConstraints(
    { video: { facingMode: 'environment', ...size } },
    video,
    (result) => result && onRead(result.getText()),
  )
}

/**
 * Resolves with the text of the barcode or QR code in a picture, or with '' if there is none. With `barcodesOnly`,
 * ignores QR codes.
 */
export async function readCodeFromPicture(picture: File, barcodesOnly?: boolean) {
  const compressed = await compressPicture(picture).catch(() => null)
  if (!compressed) return ''
  const url = URL.createObjectURL(compressed)
  try {
    const reader = createReader(barcodesOnly, new Map([[DecodeHintType.TRY_HARDER, true]]))
    return (await reader.decodeFromImageUrl(url)).getText()
  } catch {
    return ''
  } finally {
    URL.revokeObjectURL(url)
  }
}
