import { appInfo } from '@/shell/device/appInfo'
import { confirm, showAlert } from '@/shell/messages'

const title = '权限使用说明'
const contact = '方便您使用该功能联系客服或者联系员工使用'

/** Texts that explain to the user why the app needs a permission. */
const explanations = {
  位置: { name: '位置', title, content: '在员工打卡功能中获取定位权限，帮助您设置打卡点' },
  通知: { name: '通知', title, content: '获取该权限，方便账单审核，新的消息提醒，方便您及时知道最新状态' },
  摄像头: {
    name: '摄像头',
    title,
    content: '获取该权限能帮助您快速登录电脑版本，能扫描商品二维码，拍照上传账单图片，完善账单',
  },
  相册: {
    name: '相册',
    title,
    content: '便于您使用该功能上传图片，用于新增账单,意见反馈等场景中上传图片数据,快速登录电脑版等',
  },
  麦克风: { name: '麦克风', title, content: '获取该权限能帮助您更加方便的上传账单' },
  通讯录: { name: '通讯录', title, content: contact },
  日历: { name: '日历', title, content: '方便您在获取时间时更加方便' },
  备忘录: { name: '备忘录', title, content: '方便您快速复制账单备注信息' },
  短信: { name: '短信', title, content: '方便您快速登录' },
  手机识别码: { name: '手机识别码', title, content: '优化用户体验' },
  电话: { name: '拨打电话权限', title, content: contact },
  安装: { name: '安装权限', title, content: '方便您在更新app时能快速安装应用' },
}
export type PermissionLabel = keyof typeof explanations

/** Returns the state of a permission. It is 'prompt' if the browser can't tell before the device is used. */
const permissionState = (name: string) =>
  navigator.permissions?.query({ name: name as PermissionName }).then(
    ({ state }) => state,
    () => 'prompt' as const,
  ) ?? 'prompt'

interface PermissionRequest {
  permissionName: PermissionLabel
  /** Whether to explain how to grant the permission if the user has refused it permanently. */
  toSet?: boolean
  success: () => unknown
}

/**
 * Runs `success` if the app has a permission, after asking the user if necessary.
 * - Only the camera ("摄像头") needs a permission. With any other `permissionName`, `success` runs at once.
 * - `success` also runs at once if the device has no camera.
 * - If the user refuses the camera, or has refused it before, `success` doesn't run.
 * - `toSet`: if the user has refused the camera before, a dialog explains how to allow it.
 */
export async function requestAppPermission({ permissionName, toSet, success }: PermissionRequest) {
  if (permissionName !== '摄像头') return success()
  if (!(await hasCamera())) return success()
  const state = await permissionState('camera')
  if (state === 'denied') return toSet && offerPermissionHelp(permissionName)
  if (state === 'granted' || (await askForCamera())) return success()
}

const hasCamera = async () =>
  (await navigator.mediaDevices?.enumerateDevices())?.some(({ kind }) => kind === 'videoinput')

async function askForCamera() {
  if (appInfo().platform !== 'ios') await showAlert(explanations.摄像头.content, { title })
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video: true })
    stream.getTracks().forEach((track) => track.stop())
    return true
  } catch (error) {
    return (error as Error).name !== 'NotAllowedError'
  }
}

/** Returns whether the app may show notifications. If not, `prompt` shows a dialog on how to allow them. */
export async function checkNotificationPermission(prompt = false) {
  const granted = 'Notification' in window && Notification.permission === 'granted'
  const yes = appInfo().platform === 'ios' ? '已经开启推送功能' : '已开启通知权限'
  console.log(`[系统通知] ${granted ? yes : '推送权限没有开启'}`)
  if (!granted && prompt) await offerPermissionHelp('通知')
  return granted
}

/**
 * Returns whether the app has a permission. `kind` is one of:
 * - 'push' or 'record' (microphone): true if the user has granted the permission
 * - 'camera' or 'location': true unless the user has refused the permission
 * - 'photoLibrary', 'contact', 'calendar' or 'memo': always true
 * If 'push' or 'camera' isn't allowed, `prompt` shows a dialog on how to allow it.
 */
export async function checkIosPermission(kind: string, prompt = false) {
  switch (kind) {
    case 'push':
      return checkNotificationPermission(prompt)
    case 'location':
      return (await permissionState('geolocation')) !== 'denied'
    case 'record': {
      const state = await permissionState('microphone')
      console.log('permissionStatus:', state)
      console.log(state === 'granted' ? '麦克风权限已经开启' : '麦克风权限没有开启')
      return state === 'granted'
    }
    case 'camera': {
      const granted = (await permissionState('camera')) !== 'denied'
      if (!granted && prompt) await offerPermissionHelp('相机')
      return granted
    }
    // Browsers have no permission for these: the user chooses each item that the app gets.
    case 'photoLibrary':
    case 'contact':
    case 'calendar':
    case 'memo':
      return true
  }
  return false
}

/** Offers to explain how to allow a permission in the browser. `label` is its name, such as "相机" (camera). */
async function offerPermissionHelp(label: string) {
  const wantsHelp = await confirm(`${label}权限未开启,确定去开启${label}权限吗?`)
  if (wantsHelp) await showAlert(`请在浏览器的网站设置中允许使用${label},然后重试`)
}
export const openNotificationSettingsDialog = offerPermissionHelp
export const openInstallSettingsDialog = offerPermissionHelp
