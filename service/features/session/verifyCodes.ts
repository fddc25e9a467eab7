import { randomInt, randomUUID } from 'node:crypto'
import { publicAction, type Actions } from '../../actions'
import { refuse } from '../../core'
import { messageCodeKey, limitMessages, createCode, checkCode } from '../../records/office/verifyCodes'

export const verifyCodes = {
  GetGraphicVerificationCode: publicAction((_, { db }) => {
    const instance_id = randomUUID()
    const picture = drawCode(createCode(db, `picture ${instance_id}`, 4))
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
    const picture = checkCode(db, `picture ${gcode_instanceid}`, graphic_code)
    if (!picture || (picture.mobile ?? mobile) !== mobile) refuse('图形验证码错误或已失效,可点击图片换一张')
    limitMessages(db, mobile)
    picture.mobile = mobile
    log(
      `SMS to ${mobile}: the code is ${createCode(db, messageCodeKey(code_type, mobile, verifyinstanceid), 6)}`,
    )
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

type Point = [x: number, y: number]
const randomBetween = (from: number, to: number) => from + ((to - from) * randomInt(1000)) / 1000

/** Splits a line into short pieces with small random gaps, so that programs can't follow it. */
function* splitLine(line: Point[]): Generator<string> {
  for (const [index, [x, y]] of line.slice(1).entries()) {
    const [fromX, fromY] = line[index]!
    const count = Math.ceil(Math.hypot(x - fromX, y - fromY) / 5)
    const at = (part: number) =>
      `${(fromX + ((x - fromX) * part) / count + randomBetween(-0.4, 0.4)).toFixed(2)} ${(fromY + ((y - fromY) * part) / count + randomBetween(-0.4, 0.4)).toFixed(2)}`
    for (let part = 0; part < count; part++) yield `M${at(part - 0.1)}L${at(part + 1.1)}`
  }
}

/** Draws a code as an SVG picture: rotated and skewed digits in random drawing order, with lines across them. */
function drawCode(code: string): string {
  const digits = [...code].flatMap((digit, index) => {
    const [left, top, turn, lean, size] = [
      randomBetween(10, 14) + index * 24,
      randomBetween(8, 12),
      randomBetween(-0.2, 0.2),
      randomBetween(-0.18, 0.18),
      randomBetween(1.15, 1.4),
    ]
    const line = digitCorners[Number(digit)]!.split(' ').map((corner): Point => {
      const [across, down] = [...corner].map((place) => parseInt(place, 16) + randomBetween(-0.5, 0.5))
      const [x, y] = [across! - 5 + (down! - 8) * lean, down! - 8]
      return [
        left + size * (5 + x * Math.cos(turn) - y * Math.sin(turn)),
        top + size * (8 + x * Math.sin(turn) + y * Math.cos(turn)),
      ]
    })
    return [...splitLine(line)]
  })
  const shuffled = digits.map((piece) => [randomInt(2 ** 32), piece] as const).toSorted(([a], [b]) => a - b)
  const lines = Array.from(
    { length: 3 },
    () => `M0 ${randomBetween(4, 36)}Q54 ${randomBetween(0, 40)} 108 ${randomBetween(4, 36)}`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 108 40" width="108" height="40" fill="none" stroke="#39414d" stroke-width="2" stroke-linecap="round"><path fill="#eef1f5" stroke="none" d="M0 0h108v40H0z"/><path stroke="#a9b4c2" stroke-width="1" d="${lines.join('')}"/><path d="${shuffled.map(([, piece]) => piece).join('')}"/></svg>`
}
