import { pictureCode } from '../../service/records/office/verifyCodes'
import { type App, expect } from '../app'

/** Reads the picture, has a message sent to the number in the form, and types the code that it brings. */
export async function proveNumber(app: App, mobile: string) {
  await app.page.getByPlaceholder('请输入图形验证码').fill(pictureCode(app.db))
  await app.page.getByRole('button', { name: '获取验证码' }).click()
  await expect(app.page.getByRole('button', { name: '倒计时' })).toBeVisible()
  await app.page.getByPlaceholder('请输入验证码').fill(app.smsCode(mobile))
}
