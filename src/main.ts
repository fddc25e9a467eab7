import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import App from './App.vue'
import { openSaves } from './common/openSaves'
import { getGlobalUserInfo } from './common/session'
import './components/tokens.css'
import Login from './pages/session/login/login.vue'
import { followByFocus } from './shell/focus'
import { pressByKeyboard, takeWideFigures } from './shell/keyboard'
import { touchByMouse } from './shell/mouse'
import { isInside, startPages, topPage } from './shell/pages'

// The page that the app opens on comes along at once. The home tab, and the list of all others, follow while it shows:
// for whoever is signed in without delay, else once the form can be used.
const home = () => import('./pages/home/index/index.vue')
const others = () => import('./pages')
const noSuchPage = () => import('./components/noSuchPage/noSuchPage.vue')
const follow = () => {
  for (const load of [home, others]) void load().catch(() => {})
}
const isSignedIn = !!getGlobalUserInfo()
if (isSignedIn) follow()
else requestAnimationFrame(() => setTimeout(follow))

/** What one may need before one can sign in. */
const beforeSignIn = ['registerTel', 'forgetPassword', 'registerProtocol', 'userPrivacy', 'customerService']

startPages({
  async load(name) {
    if (name === 'login') return Login
    const load = name === 'index' ? home : ((await others()).pages[name] ?? noSuchPage)
    return (await load()).default
  },
  tabs: ['index', 'moreFunctionManage', 'me'],
  first: 'login',
  open: (name) => !isSignedIn && beforeSignIn.includes(name),
})
pressByKeyboard()
followByFocus()
touchByMouse()
takeWideFigures()

// Whoever goes on after a save whose reply got lost is told first what became of it.
watch(
  () => topPage()?.name,
  async (name) => {
    if (!isInside() || name === 'login' || !openSaves().length) return
    const { settleSaves } = await import('./components/save/lostSaves')
    await settleSaves()
  },
  { immediate: true },
)

// The styles that come with the start stand at the end of the page, where nothing waits for them. Those that pages bring
// along count more, and so have to come after them.
const styles = document.querySelector<HTMLLinkElement>('body > link[rel="stylesheet"]')
if (styles) {
  const first = styles.cloneNode() as HTMLLinkElement
  first.addEventListener('load', () => styles.remove())
  document.head.prepend(first)
}
createApp(App).use(createPinia()).mount('#app')
