import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import App from './App.vue'
import { canOpenPage } from './common/formRights'
import { possiblyLostSaves } from './common/pendingSaves'
import { getGlobalUserInfo } from './common/session'
import { keepSessionFresh } from './common/sessionRefresh'
import './components/tokens.css'
import Login from './pages/session/login/login.vue'
import { manageFocus } from './shell/focus'
import { acceptFullWidthDigits, enableKeyboardControl } from './shell/keyboard'
import { hasEnteredApp, startPages, topPage } from './shell/pages'
import { emulateTouch } from './shell/touchEmulation'

// The sign-in page is part of the first bundle, since the app always opens on it. The home tab and the list of all other pages
// are preloaded meanwhile: at once if there is a session, else after the form has been drawn.
const loadHome = () => import('./pages/home/index/index.vue')
const loadPageList = () => import('./pages')
const loadNoSuchPage = () => import('./components/noSuchPage/noSuchPage.vue')
const preload = () => {
  for (const load of [loadHome, loadPageList]) void load().catch(() => {})
}
const hasSession = !!getGlobalUserInfo()
if (hasSession) preload()
else requestAnimationFrame(() => setTimeout(preload))

/** Pages that users may need before they can sign in. */
const publicPages = ['registerTel', 'forgetPassword', 'registerProtocol', 'userPrivacy', 'customerService']

startPages({
  async load(name) {
    if (name === 'login') return Login
    const load = name === 'index' ? loadHome : ((await loadPageList()).pages[name] ?? loadNoSuchPage)
    return (await load()).default
  },
  tabs: ['index', 'moreFunctionManage', 'me'],
  entryPage: 'login',
  canSkipEntry: (name) => !hasSession && publicPages.includes(name),
  canOpenPage,
})
enableKeyboardControl()
manageFocus()
emulateTouch()
acceptFullWidthDigits()
keepSessionFresh()

// If the reply to a save got lost, the user is told the result of the save on the next page.
watch(
  () => topPage()?.name,
  async (name) => {
    if (!hasEnteredApp() || name === 'login' || !possiblyLostSaves().length) return
    const { reportLostSaves } = await import('./components/save/lostSaves')
    await reportLostSaves()
  },
  { immediate: true },
)

// The build puts the first stylesheet at the end of the body, where it doesn't block rendering. It is moved to the start of
// the head here, so that the styles of pages, which are loaded later, override it.
const styles = document.querySelector<HTMLLinkElement>('body > link[rel="stylesheet"]')
if (styles) {
  const first = styles.cloneNode() as HTMLLinkElement
  first.addEventListener('load', () => styles.remove())
  document.head.prepend(first)
}
createApp(App).use(createPinia()).mount('#app')
