import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import App from './App.vue'
import { openSaves } from './common/openSaves'
import './components/tokens.css'
import Login from './pages/session/login/login.vue'
import { pressByKeyboard } from './shell/keyboard'
import { startPages, topPage } from './shell/pages'

// The page that the app opens on comes along at once. The others, and the list of them, follow while it shows.
const others = () => import('./pages')
void others().catch(() => {})

startPages({
  load: async (name) => (name === 'login' ? Login : (await (await others()).pages[name]?.())?.default),
  tabs: ['index', 'moreFunctionManage', 'me'],
  first: 'login',
})
pressByKeyboard()

// Whoever goes on after a save whose reply got lost is told first what became of it.
watch(
  () => topPage()?.name,
  async (name) => {
    if (name === 'login' || !openSaves().length) return
    const { settleSaves } = await import('./components/save/lostSaves')
    await settleSaves()
  },
  { immediate: true },
)
createApp(App).use(createPinia()).mount('#app')
