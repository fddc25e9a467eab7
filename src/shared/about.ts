import { serviceHost, webHost } from './services'

// Version, links and contacts of the app.

/** Version that the update check sends. It is independent of the version of the installed app. */
export const updateCheckVersion = 2.79

/** Platform of the app in the update check (`apptype`). Other requests have other codes, see `clientTypes`. */
export const updateAppTypes = { ios: 2, other: 1 } as const

export const helpManualUrl = `${serviceHost}/manual/index.html`
export const helpVideoUrl = `${serviceHost}/manual/video.mp4`
export const desktopUrl = `${webHost}/manual/desktop.html`
export const packagePageUrl = `${webHost}/download/index.html`
/** Ids of the app in the app stores. */
export const appStoreIds = { ios: '0000000000', android: 'com.orvenla.books' }
export const copyrightNotice = ['Orvenla 版权所有', 'All Rights Reserved']

/** Contacts that are shown until the service has sent others, and in the upgrade dialog. */
export const defaultContacts = {
  Tel1: '400-000-0000',
  Tel: '400-000-0000',
  QQ: '000000',
  Wechat: 'orvenla',
  Email: 'service@orvenla.example',
}
export const adviser = { name: '小欧', picture: '/static/common/adviser.png' }
