import { host, webHost } from './services'

// What the app says of itself, and where it sends people.

/** What the update check reports; the installed app's own version is another matter. */
export const version = 2.79

export const helpManualUrl = `${host}/manual/index.html`
export const helpVideoUrl = `${host}/manual/video.mp4`
export const desktopUrl = `${webHost}/manual/desktop.html`
export const packagePageUrl = `${webHost}/download/index.html`
/** The app's names in the app stores. */
export const storeIds = { ios: '0000000000', android: 'com.orvenla.books' }
export const rightsNotice = ['Orvenla 版权所有', 'All Rights Reserved']

/** Stand until the service names others; the upgrade dialog offers the same. */
export const defaultContacts = {
  Tel1: '400-000-0000',
  Tel: '400-000-0000',
  QQ: '000000',
  Wechat: 'orvenla',
  Email: 'service@orvenla.example',
}
export const adviser = { name: '小欧', picture: '/static/common/adviser.png' }
