import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import './components/tokens.css'
import Login from './pages/session/login/login.vue'
import { pressByKeyboard } from './shell/keyboard'
import { startPages } from './shell/pages'

// The page that the app opens on comes along at once. The others, and the list of them, follow while it shows.
const others = () => import('./pages')
void others().catch(() => {})

startPages({
  load: async (name) => (name === 'login' ? Login : (await (await others()).pages[name]?.())?.default),
  tabs: ['index', 'moreFunctionManage', 'me'],
  first: 'login',
})
pressByKeyboard()
createApp(App).use(createPinia()).mount('#app')
