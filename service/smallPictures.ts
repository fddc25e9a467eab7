const loadSharp = async () => {
  const { default: sharp } = await import('sharp')
  sharp.cache(false) // it would keep files open, which Windows then doesn't delete
  // What is stored comes from outside: only the usual kinds of pictures are opened.
  sharp.block({ operation: ['VipsForeignLoad'] })
  const opened = ['Jpeg', 'Png', 'Nsgif', 'Webp']
  sharp.unblock({ operation: opened.map((format) => `VipsForeignLoad${format}`) })
  return sharp
}
let loading: ReturnType<typeof loadSharp> | undefined

/** A phone's photo has as many. Small files may hold far more, and take the machine's memory. */
const limitInputPixels = 50_000_000

/** The middle of a stored picture in the size that lists show; nothing where it is no picture, or this machine makes none. */
export async function smallPicture(file: string, side = 240): Promise<Buffer<ArrayBuffer> | undefined> {
  try {
    const sharp = await (loading ??= loadSharp())
    const picture = sharp(file, { limitInputPixels })
      .autoOrient()
      .resize(side, side)
      .flatten({ background: '#fff' })
    return (await picture.jpeg().toBuffer()) as Buffer<ArrayBuffer>
  } catch {
    return undefined
  }
}
