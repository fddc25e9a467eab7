import { computed, reactive, ref } from 'vue'
import { useCountdown } from '@/common/countdown'
import { type CallOptions, callService, getWithAppAccount, postWithAppAccount } from '@/common/serviceClient'
import { UserServiceUrl, clientTypes } from '@/shared/services'
import { messageCodeTypes } from '@/shared/users'
import { appInfo } from '@/shell/device/appInfo'
import { toast } from '@/shell/messages'

interface Purpose {
  code_type: number
  /** Last letter of the id that the app gives to each message. */
  idSuffix: string
  /** Shown if the user hasn't typed the picture's code. Without it, the service checks that. */
  emptyPictureMessage?: string
  /** Shows an error message if the picture can't be loaded. */
  showsPictureErrors?: boolean
  /** Loads a missing picture again when the user requests a message. */
  retriesPicture?: boolean
}

/** What the mobile number is verified for. */
const purposes = {
  register: {
    code_type: messageCodeTypes.register,
    idSuffix: 'r',
    emptyPictureMessage: '请先输入图形验证码~',
    showsPictureErrors: true,
    retriesPicture: true,
  },
  recover: { code_type: messageCodeTypes.recoverPassword, idSuffix: 'f', showsPictureErrors: true },
  cancel: {
    code_type: messageCodeTypes.cancelAccount,
    idSuffix: 'f',
    emptyPictureMessage: '请先输入图形验证码',
  },
  changeMobile: {
    code_type: messageCodeTypes.changeMobile,
    idSuffix: 'c',
    emptyPictureMessage: '请先输入图形验证码~',
  },
  clearBook: {
    code_type: messageCodeTypes.clearBook,
    idSuffix: 'c',
    emptyPictureMessage: '请先输入图形验证码',
  },
} satisfies Record<string, Purpose>

/** Removes the country code 86 or 0086 from a Chinese mobile number, as in numbers pasted from contacts. */
export const removeCountryCode = (digits: string) => digits.replace(/^(00)?86(?=1\d{10}$)/, '')

/**
 * Verifies that the user has a mobile number: he types the code of a picture (captcha), and the service sends another code
 * to the number. `<PictureCode>` and `<SmsCode>` show the two inputs. `proof()` returns the fields to send with the request
 * that needs the verification. The picture loads at once.
 */
export function useVerifyCode(purpose: keyof typeof purposes, mobileNumber: () => string) {
  const { code_type, idSuffix, emptyPictureMessage, showsPictureErrors, retriesPicture }: Purpose =
    purposes[purpose]
  const { left: secondsLeft, start } = useCountdown()
  const isSending = ref(false)
  let hasPicture = false

  const verify = reactive({
    img_code: '',
    code: '',
    IsOpenGraphicVerificationCode: 0 as number | string,
    /** Whether the service has said if it needs a picture code. Until then the input is shown. */
    isLoaded: false,
    gcode_instanceid: '',
    gcode_src: '',
    verifyinstanceid: '',
    verifyText: computed(() => {
      if (secondsLeft.value) return `倒计时: ${secondsLeft.value}`
      return isSending.value ? '发送中...' : '获取验证码'
    }),
    GetGraphicVerificationCode,
    getSmsMethod,
    proof: () => ({ verifycode: verify.code, verifyinstanceid: verify.verifyinstanceid }),
  })

  async function GetGraphicVerificationCode() {
    const options: CallOptions = {
      session: false,
      via: getWithAppAccount,
      refused: showsPictureErrors ? 'toast' : 'silent',
      failed: showsPictureErrors ? '图形验证码获取失败,请检查网络并重试' : 'silent',
    }
    const reply = await callService(UserServiceUrl, 'GetGraphicVerificationCode', {}, options)
    hasPicture = !!reply
    verify.isLoaded = true
    if (!reply) return
    const { IsOpenGraphicVerificationCode, instance_id, gcode_src } = reply.GraphicVerificationCodeInfo
    Object.assign(verify, { IsOpenGraphicVerificationCode, gcode_instanceid: instance_id, gcode_src })
  }

  /** Requests a text message with a code, if the number and the code of the picture are filled in. */
  function getSmsMethod() {
    if (retriesPicture && !hasPicture) void GetGraphicVerificationCode()
    const needsPictureCode = verify.IsOpenGraphicVerificationCode === 1
    if (emptyPictureMessage && needsPictureCode && !verify.img_code) return toast(emptyPictureMessage)
    if (mobileNumber().length !== 11) return toast('手机号不正确')
    if (secondsLeft.value) return toast('短信已发送')
    void SendVerificationCodeSMS()
  }

  async function SendVerificationCodeSMS() {
    const mobile = mobileNumber()
    const seconds = Math.floor(Date.now() / 1000)
    verify.verifyinstanceid = `${mobile}${seconds}000${idSuffix}`
    isSending.value = true
    const fields = {
      mobile,
      verifyinstanceid: verify.verifyinstanceid,
      appType: appInfo().platform === 'ios' ? clientTypes.iphone : clientTypes.android,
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
        // The service may refuse because it needs a picture code.
        if (!hasPicture) void GetGraphicVerificationCode()
      },
    }
    const reply = await callService(UserServiceUrl, 'SendSMSVerificationCodeWithGraphic', fields, options)
    isSending.value = false
    if (reply && !secondsLeft.value) start(90) // until then, the user can't request another message
  }

  void GetGraphicVerificationCode()
  return verify
}
export type VerifyCode = ReturnType<typeof useVerifyCode>
