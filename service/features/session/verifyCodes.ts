import { randomInt, randomUUID } from 'node:crypto'
import { publicAction, type Actions } from '../../actions'
import { refuse } from '../../core'
import { keyOf, needRest, newCode, tryCode } from '../../records/office/verifyCodes'

export const verifyCodes = {
  GetGraphicVerificationCode: publicAction((_, { db }) => {
    const instance_id = randomUUID()
    const picture = drawCode(newCode(db, `picture ${instance_id}`, 4))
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
    needRest(db, mobile)
    picture.mobile = mobile
    log(`SMS to ${mobile}: the code is ${newCode(db, keyOf(code_type, mobile, verifyinstanceid), 6)}`)
  }),
} satisfies Actions

/** The corners of the digits, each as its place from the left (0 to a) and from the top (0 to f). */
const corners = [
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
const between = (from: number, to: number) => from + ((to - from) * randomInt(1000)) / 1000

/** Cuts a line into short pieces that don't quite meet, so that nobody can follow it but by looking. */
function* pieces(line: Point[]): Generator<string> {
  for (const [index, [x, y]] of line.slice(1).entries()) {
    const [fromX, fromY] = line[index]!
    const count = Math.ceil(Math.hypot(x - fromX, y - fromY) / 5)
    const at = (part: number) =>
      `${(fromX + ((x - fromX) * part) / count + between(-0.4, 0.4)).toFixed(2)} ${(fromY + ((y - fromY) * part) / count + between(-0.4, 0.4)).toFixed(2)}`
    for (let part = 0; part < count; part++) yield `M${at(part - 0.1)}L${at(part + 1.1)}`
  }
}

/** Draws the digits askew and bent, in no order, with lines across them. */
function drawCode(code: string): string {
  const digits = [...code].flatMap((digit, index) => {
    const [left, top, turn, lean, size] = [
      between(10, 14) + index * 24,
      between(8, 12),
      between(-0.2, 0.2),
      between(-0.18, 0.18),
      between(1.15, 1.4),
    ]
    const line = corners[Number(digit)]!.split(' ').map((corner): Point => {
      const [across, down] = [...corner].map((place) => parseInt(place, 16) + between(-0.5, 0.5))
      const [x, y] = [across! - 5 + (down! - 8) * lean, down! - 8]
      return [
        left + size * (5 + x * Math.cos(turn) - y * Math.sin(turn)),
        top + size * (8 + x * Math.sin(turn) + y * Math.cos(turn)),
      ]
    })
    return [...pieces(line)]
  })
  const shuffled = digits.map((piece) => [randomInt(2 ** 32), piece] as const).toSorted(([a], [b]) => a - b)
  const lines = Array.from(
    { length: 3 },
    () => `M0 ${between(4, 36)}Q54 ${between(0, 40)} 108 ${between(4, 36)}`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 108 40" width="108" height="40" fill="none" stroke="#39414d" stroke-width="2" stroke-linecap="round"><path fill="#eef1f5" stroke="none" d="M0 0h108v40H0z"/><path stroke="#a9b4c2" stroke-width="1" d="${lines.join('')}"/><path d="${shuffled.map(([, piece]) => piece).join('')}"/></svg>`
}
