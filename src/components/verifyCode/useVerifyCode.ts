import { computed, reactive, ref } from 'vue'
import { useCountdown } from '@/common/countdown'
import { type CallOptions, callService, getWithAppAccount, postWithAppAccount } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { appInfo } from '@/shell/device/appInfo'
import { toast } from '@/shell/messages'

interface Purpose {
  code_type: number
  /** Ends the id of each message. */
  letter: string
  /** What an empty picture code is told; without it the service judges that. */
  missing?: string
  /** Tells the user when no picture comes. */
  tells?: boolean
  /** Asks for the picture again with the message, while none has come. */
  retries?: boolean
}

/** What a number is proved for. */
const purposes = {
  register: { code_type: 1, letter: 'r', missing: '请先输入图形验证码~', tells: true, retries: true },
  recover: { code_type: 2, letter: 'f', tells: true },
  cancel: { code_type: 3, letter: 'f', missing: '请先输入图形验证码' },
  changeMobile: { code_type: 4, letter: 'c', missing: '请先输入图形验证码~' },
  clearBook: { code_type: 5, letter: 'c', missing: '请先输入图形验证码' },
} satisfies Record<string, Purpose>

/** A number as a code is sent to it: contacts are often pasted with the country's before it. */
export const withoutCountry = (digits: string) => digits.replace(/^(00)?86(?=1\d{10}$)/, '')

/**
 * Proves that the user holds a mobile number: the code of a picture lets the service send one to the number.
 * `<PictureCode>` and `<SmsCode>` show the two boxes; `proof()` goes along with what is to be done.
 */
export function useVerifyCode(purpose: keyof typeof purposes, number: () => string) {
  const { code_type, letter, missing, tells, retries }: Purpose = purposes[purpose]
  const { left: second, start } = useCountdown()
  const sending = ref(false)
  let pictureCame = false

  const verify = reactive({
    img_code: '',
    code: '',
    IsOpenGraphicVerificationCode: 0 as number | string,
    /** Until the service has said whether it asks for the picture, its row keeps the place. */
    asked: false,
    gcode_instanceid: '',
    gcode_src: '',
    verifyinstanceid: '',
    verifyText: computed(() => {
      if (second.value) return `倒计时: ${second.value}`
      return sending.value ? '发送中...' : '获取验证码'
    }),
    GetGraphicVerificationCode,
    getSmsMethod,
    proof: () => ({ verifycode: verify.code, verifyinstanceid: verify.verifyinstanceid }),
  })

  async function GetGraphicVerificationCode() {
    const options: CallOptions = {
      session: false,
      via: getWithAppAccount,
      refused: tells ? 'toast' : 'silent',
      failed: tells ? '图形验证码获取失败,请检查网络并重试' : 'silent',
    }
    const reply = await callService(UserServiceUrl, 'GetGraphicVerificationCode', {}, options)
    pictureCame = !!reply
    verify.asked = true
    if (!reply) return
    const { IsOpenGraphicVerificationCode, instance_id, gcode_src } = reply.GraphicVerificationCodeInfo
    Object.assign(verify, { IsOpenGraphicVerificationCode, gcode_instanceid: instance_id, gcode_src })
  }

  function getSmsMethod() {
    if (retries && !pictureCame) void GetGraphicVerificationCode()
    if (missing && verify.IsOpenGraphicVerificationCode === 1 && !verify.img_code) return toast(missing)
    if (number().length !== 11) return toast('手机号不正确')
    if (second.value) return toast('短信已发送')
    void SendVerificationCodeSMS()
  }

  async function SendVerificationCodeSMS() {
    const mobile = number()
    verify.verifyinstanceid = `${mobile}${Math.floor(Date.now() / 1000)}000${letter}`
    sending.value = true
    const fields = {
      mobile,
      verifyinstanceid: verify.verifyinstanceid,
      appType: appInfo().platform === 'ios' ? 5 : 3,
      code_type,
      graphic_code: verify.img_code,
      gcode_instanceid: verify.gcode_instanceid,
    }
    const options: CallOptions = {
      session: false,
      via: postWithAppAccount,
      failed: '发送异常,请重试',
      refused({ ReturnMessage }) {
        toast(ReturnMessage)
        // It may ask for the picture that hasn't come.
        if (!pictureCame) void GetGraphicVerificationCode()
      },
    }
    const reply = await callService(UserServiceUrl, 'SendSMSVerificationCodeWithGraphic', fields, options)
    sending.value = false
    if (reply && !second.value) start(90)
  }

  void GetGraphicVerificationCode()
  return verify
}
export type VerifyCode = ReturnType<typeof useVerifyCode>
