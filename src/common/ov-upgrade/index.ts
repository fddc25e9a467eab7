import { createApp } from 'vue'
import { appInfo } from '@/shell/device/appInfo'
import { toast } from '@/shell/messages'
import { version } from '@/shared/about'
import { ask, getDirect } from '../serviceClient'
import { AppServiceUrl } from '@/shared/services'

export interface UpgradeOptions {
  title?: string
  titleColor?: string
  /** A backslash and the letter n in it begin a new line. */
  content?: string
  sureText?: string
  sureColor?: string
  /** Lets the user go on without the upgrade. */
  showClose?: boolean
  /** How dark the app behind the dialog is, from 0 to 1. */
  markOpacity?: number
  callTel?: string
  wxNumber?: string
  /** Where the package is, or its page in the store. */
  url?: string
  /** 'pkg': an installer; any other a package of resources. */
  type?: string
}

/** Closes the dialog that is shown. */
export let close = () => {}
let shown = false

/** Offers a new version over the whole app. One offer at a time. */
export async function show(options?: UpgradeOptions) {
  if (shown || !options) return
  if (!options.url) return toast('请检查更新地址', 1500)
  shown = true
  const code = await import('./upgradeDialog.vue').catch(() => undefined)
  if (!code) return void (shown = false) // offered again at the next check
  const layer = document.createElement('div')
  document.querySelector('#app')!.append(layer)
  const given = Object.entries(options).filter(([, value]) => (value ?? '') !== '')
  const dialog = createApp(code.default, { ...Object.fromEntries(given), onClose: () => close() })
  close = () => {
    dialog.unmount()
    layer.remove()
    shown = false
    close = () => {}
  }
  dialog.mount(layer)
}

let checked = false

/** Asks whether there is a newer version, and offers it where it is to be offered; `again` also after a first time. */
export async function checkUpdate(again = true) {
  if (checked && !again) return
  checked = true
  const { id: appid, platform } = appInfo()
  const fields = { appid, version, apptype: platform === 'ios' ? 2 : 1 }
  const reply = await ask(AppServiceUrl, 'UpdateApp', fields, {
    session: false,
    via: getDirect,
    refused: 'silent',
    failed: 'silent',
  })
  const news = reply?.VersionInfo
  if (news?.NeedUpdate !== 'true' || news.IsLoginShowDialog !== 'true') return
  await show({
    content: news.UpdateLog,
    url: news.DownloadUrl,
    type: news.UpdateType,
    markOpacity: 0.5,
    showClose: news.IsForceUpdate === 'false',
    callTel: news.CallTel,
    wxNumber: news.WxNumber,
  })
}
