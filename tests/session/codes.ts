import { latestPictureCode } from '../../service/records/office/verifyCodes'
import { type App, expect } from '../app'

/** Types the picture code, requests a text message to the mobile number in the form, and types the code from it. */
export async function enterMessageCode(app: App, mobile: string) {
  await app.page.getByPlaceholder('请输入图形验证码').fill(latestPictureCode(app.db))
  await app.page.getByRole('button', { name: '获取验证码' }).click()
  await expect(app.page.getByRole('button', { name: '倒计时' })).toBeVisible()
  await app.page.getByPlaceholder('请输入验证码').fill(app.smsCode(mobile))
}
