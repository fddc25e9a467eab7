import { randomInt, randomUUID } from 'node:crypto'
import { open, type Actions } from '../../actions'
import { refuse } from '../../books'
import { keyOf, needRest, newCode, tryCode } from '../../records/office/verifyCodes'

export const verifyCodes = {
  GetGraphicVerificationCode: open((_, { db }) => {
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

  SendSMSVerificationCodeWithGraphic: open((fields, { db, log }) => {
    const { mobile = '', code_type, verifyinstanceid, graphic_code, gcode_instanceid } = fields
    if (!/^\d{11}$/.test(mobile)) refuse('手机号不正确')
    const picture = tryCode(db, `picture ${gcode_instanceid}`, graphic_code)
    if (!picture || (picture.mobile ?? mobile) !== mobile) refuse('图形验证码错误或已失效,可点击图片换一张')
    needRest(db, mobile)
    picture.mobile = mobile
    log(`SMS to ${mobile}: the code is ${newCode(db, keyOf(code_type, mobile, verifyinstanceid), 6)}`)
  }),
} satisfies Actions

/** The strokes of the digits, each 10 wide and 16 high. */
const strokes = [
  'M5 1C0 1 0 15 5 15S10 1 5 1',
  'M2 4 5 1V15',
  'M1 4C2 0 9 0 9 5C9 8 3 11 1 15H9',
  'M1 1H9L4 7C11 7 10 15 5 15C3 15 1 14 1 12',
  'M7 15V1L1 11H9',
  'M8 1H2V7C4 5 9 6 9 10C9 16 2 16 1 13',
  'M8 1C3 3 1 8 1 11C1 16 9 16 9 11C9 6 2 6 1 11',
  'M1 1H9L4 15',
  'M5 7C0 7 0 1 5 1S10 7 5 7C-1 7 -1 15 5 15S11 7 5 7',
  'M2 15C7 13 9 8 9 5C9 0 1 0 1 5C1 10 8 10 9 5',
]

/** Draws the digits askew, with lines across them. */
function drawCode(code: string): string {
  const between = (from: number, to: number) => randomInt(from * 10, to * 10) / 10
  const digits = [...code].map(
    (digit, index) =>
      `<path transform="translate(${between(10, 14) + index * 24} ${between(7, 13)}) rotate(${between(-18, 18)} 5 8) scale(1.3)" d="${strokes[Number(digit)]}"/>`,
  )
  const lines = Array.from(
    { length: 3 },
    () => `M0 ${between(4, 36)}Q54 ${between(0, 40)} 108 ${between(4, 36)}`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 108 40" width="108" height="40" fill="none" stroke="#39414d" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"><path fill="#eef1f5" stroke="none" d="M0 0h108v40H0z"/><path stroke="#a9b4c2" stroke-width="1" d="${lines.join('')}"/>${digits.join('')}</svg>`
}
