import { renderSVG } from 'uqr'

/** Returns a QR code that contains the text, as the data URL of an SVG image. */
export const toQrCodeUrl = (text: string) =>
  `data:image/svg+xml;base64,${Buffer.from(renderSVG(text, { border: 2 })).toString('base64')}`
