import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import Login from './pages/session/login/login.vue'
import './components/tokens.css'
import { type Component } from 'vue'
import { startPages } from './shell/pages'

// A folder with a component of its own name is a page; each is loaded when it is first opened.
// Only the page that the app opens on comes along at once.
const files = import.meta.glob<{ default: Component }>(['./pages/*/*/*.vue', '!./pages/session/login/*.vue'])
const pages = Object.fromEntries(
  Object.entries(files).flatMap(([path, load]) => {
    const [, folder, file] = path.match(/(\w+)\/(\w+)\.vue$/)!
    return folder === file ? [[file!, load]] : []
  }),
)

startPages({
  pages: { ...pages, login: async () => ({ default: Login }) },
  tabs: ['index', 'moreFunctionManage', 'me'],
  first: 'login',
})
createApp(App).use(createPinia()).mount('#app')
