import { createApp } from 'vue'
import { appInfo } from '@/shell/device/appInfo'
import { toast } from '@/shell/messages'
import { updateAppTypes, updateCheckVersion } from '@/shared/about'
import { callService, getWithAppAccount, silent } from '../serviceClient'
import { AppServiceUrl } from '@/shared/services'

export interface UpgradeOptions {
  title?: string
  titleColor?: string
  /** May contain `\n` (a backslash and an n) for line breaks. */
  content?: string
  sureText?: string
  sureColor?: string
  /** Whether the user may close the dialog without upgrading. */
  showClose?: boolean
  /** Opacity of the dark backdrop, from 0 to 1. */
  markOpacity?: number
  callTel?: string
  wxNumber?: string
  /** URL of the package, or of its page in the app store. */
  url?: string
  /** 'pkg' for an installer. Any other value is a package with the app's resources. */
  type?: string
}

/** Closes the upgrade dialog if it is open. */
export let close = () => {}
let isOpen = false

/**
 * Opens the upgrade dialog, which offers to install a new version of the app. Resolves when the dialog is open, not when it
 * closes.
 * - Does nothing without `options`, or if the dialog is already open.
 * - Without a `url` in the options, shows an error message instead.
 */
export async function show(options?: UpgradeOptions) {
  if (isOpen || !options) return
  if (!options.url) return toast('请检查更新地址', { ms: 1500 })
  isOpen = true
  const component = await import('./upgradeDialog.vue').catch(() => undefined)
  if (!component) return void (isOpen = false) // the next check offers the version again
  const container = document.createElement('div')
  document.querySelector('#app')!.append(container)
  // The dialog has its own defaults for options that are missing or empty.
  const filledOptions = Object.entries(options).filter(([, value]) => (value ?? '') !== '')
  const dialog = createApp(component.default, {
    ...Object.fromEntries(filledOptions),
    onClose: () => close(),
  })
  close = () => {
    dialog.unmount()
    container.remove()
    isOpen = false
    close = () => {}
  }
  dialog.mount(container)
}

let hasChecked = false

/**
 * Checks for a new version of the app, and opens the upgrade dialog if there is one. Shows nothing if the check fails.
 * - `repeat`: false skips the check if the app has already checked since its start.
 */
export async function checkUpdate({ repeat = true } = {}) {
  if (hasChecked && !repeat) return
  hasChecked = true
  const { id: appid, platform } = appInfo()
  const apptype = platform === 'ios' ? updateAppTypes.ios : updateAppTypes.other
  const fields = { appid, version: updateCheckVersion, apptype }
  const reply = await callService(AppServiceUrl, 'UpdateApp', fields, {
    session: false,
    via: getWithAppAccount,
    ...silent,
  })
  const info = reply?.VersionInfo
  const offersUpdate = info?.NeedUpdate === 'true' && info.IsLoginShowDialog === 'true'
  if (!offersUpdate) return
  await show({
    content: info.UpdateLog,
    url: info.DownloadUrl,
    type: info.UpdateType,
    markOpacity: 0.5,
    showClose: info.IsForceUpdate === 'false',
    callTel: info.CallTel,
    wxNumber: info.WxNumber,
  })
}
