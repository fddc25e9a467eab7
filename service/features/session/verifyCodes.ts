import { randomInt, randomUUID } from 'node:crypto'
import { publicAction, type Actions } from '../../actions'
import { refuse } from '../../core'
import { messageCodeKey, limitMessages, createCode, tryCode } from '../../records/office/verifyCodes'

export const verifyCodes = {
  GetGraphicVerificationCode: publicAction((_, { db }) => {
    const instance_id = randomUUID()
    const picture = drawCode(createCode(db, `picture ${instance_id}`, { digits: 4 }))
    return {
      GraphicVerificationCodeInfo: {
        IsOpenGraphicVerificationCode: 1,
        instance_id,
        gcode_src: `data:image/svg+xml,${encodeURIComponent(picture)}`,
      },
    }
  }),

  SendSMSVerificationCodeWithGraphic: publicAction((fields, { db, log }) => {
    const { mobile = '', code_type, verifyinstanceid, graphic_code, gcode_instanceid } = fields
    if (!/^\d{11}$/.test(mobile)) refuse('手机号不正确')
    const picture = tryCode(db, `picture ${gcode_instanceid}`, graphic_code)
    if (!picture || (picture.mobile ?? mobile) !== mobile) refuse('图形验证码错误或已失效,可点击图片换一张')
    limitMessages(db, mobile)
    picture.mobile = mobile // from now on, this picture code sends messages only to this number
    const code = createCode(db, messageCodeKey(code_type, mobile, verifyinstanceid), { digits: 6 })
    log(`SMS to ${mobile}: the code is ${code}`)
  }),
} satisfies Actions

/** Corners of the digits 0 to 9. Each corner is two hexadecimal numbers: its position from the left and from the top. */
const digitCorners = [
  '51 22 06 0a 2e 5f 8e aa a6 82 51',
  '24 51 5f 2f 8f',
  '14 32 51 72 94 87 4b 1f 9f',
  '11 91 47 77 99 9c 7e 4f 1d',
  '7f 71 1b 9b',
  '81 21 27 56 87 99 9c 7e 4f 1d',
  '81 43 17 1b 3e 5f 8e 9b 98 77 47 19',
  '11 91 4f',
  '57 25 23 41 61 83 85 57 29 1c 3e 5f 7e 9c 89 57',
  '98 69 39 17 14 32 51 72 94 98 7c 2f',
]
const digitCenter = { x: 5, y: 8 }

type Point = [x: number, y: number]
const randomBetween = (from: number, to: number) => from + ((to - from) * randomInt(1000)) / 1000

const rotate = ([x, y]: Point, angle: number): Point => [
  x * Math.cos(angle) - y * Math.sin(angle),
  x * Math.sin(angle) + y * Math.cos(angle),
]

/**
 * Returns a line as SVG path commands. Each command draws a short piece, and small random gaps keep programs from following
 * the line.
 */
function* toBrokenPath(line: Point[]): Generator<string> {
  for (const [index, [x, y]] of line.slice(1).entries()) {
    const [fromX, fromY] = line[index]!
    const pieceCount = Math.ceil(Math.hypot(x - fromX, y - fromY) / 5)
    const pointAt = (piece: number) => {
      const pointX = fromX + ((x - fromX) * piece) / pieceCount + randomBetween(-0.4, 0.4)
      const pointY = fromY + ((y - fromY) * piece) / pieceCount + randomBetween(-0.4, 0.4)
      return `${pointX.toFixed(2)} ${pointY.toFixed(2)}`
    }
    for (let piece = 0; piece < pieceCount; piece++) yield `M${pointAt(piece - 0.1)}L${pointAt(piece + 1.1)}`
  }
}

/** Draws a code as an SVG picture: rotated and skewed digits in random drawing order, with lines across them. */
function drawCode(code: string): string {
  const pieces = [...code].flatMap((digit, index) => {
    const [left, top] = [randomBetween(10, 14) + index * 24, randomBetween(8, 12)]
    const [angle, slant, scale] = [
      randomBetween(-0.2, 0.2),
      randomBetween(-0.18, 0.18),
      randomBetween(1.15, 1.4),
    ]
    const corners = digitCorners[Number(digit)]!.split(' ').map((corner): Point => {
      const [x, y] = [...corner].map((position) => parseInt(position, 16) + randomBetween(-0.5, 0.5)) as Point
      const [fromCenterX, fromCenterY] = [x - digitCenter.x, y - digitCenter.y]
      const [turnedX, turnedY] = rotate([fromCenterX + fromCenterY * slant, fromCenterY], angle)
      return [left + scale * (digitCenter.x + turnedX), top + scale * (digitCenter.y + turnedY)]
    })
    return [...toBrokenPath(corners)]
  })
  const shuffled = pieces.map((piece) => [randomInt(2 ** 32), piece] as const).toSorted(([a], [b]) => a - b)
  const linesAcross = Array.from(
    { length: 3 },
    () => `M0 ${randomBetween(4, 36)}Q54 ${randomBetween(0, 40)} 108 ${randomBetween(4, 36)}`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 108 40" width="108" height="40" fill="none" stroke="#39414d" stroke-width="2" stroke-linecap="round"><path fill="#eef1f5" stroke="none" d="M0 0h108v40H0z"/><path stroke="#a9b4c2" stroke-width="1" d="${linesAcross.join('')}"/><path d="${shuffled.map(([, piece]) => piece).join('')}"/></svg>`
}
