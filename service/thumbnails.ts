const loadSharp = async () => {
  const { default: sharp } = await import('sharp')
  sharp.cache(false) // the cache keeps files open, and Windows can't delete open files
  // Users upload the pictures, so only decoders for the usual formats are enabled.
  sharp.block({ operation: ['VipsForeignLoad'] })
  const formats = ['Jpeg', 'Png', 'Nsgif', 'Webp']
  sharp.unblock({ operation: formats.map((format) => `VipsForeignLoad${format}`) })
  return sharp
}
let loading: ReturnType<typeof loadSharp> | undefined

/** As many as a phone's photo has. A small file may decode to far more pixels and exhaust the memory. */
const limitInputPixels = 50_000_000

/**
 * Returns a square JPEG from the middle of a picture, 240 pixels wide. Returns undefined if the file is no picture, or if
 * the optional package `sharp` isn't installed.
 */
export async function createThumbnail(file: string): Promise<Buffer<ArrayBuffer> | undefined> {
  try {
    const sharp = await (loading ??= loadSharp())
    const picture = sharp(file, { limitInputPixels })
      .autoOrient()
      .resize(240, 240)
      .flatten({ background: '#fff' })
    return (await picture.jpeg().toBuffer()) as Buffer<ArrayBuffer>
  } catch {
    return undefined
  }
}
