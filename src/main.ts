import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import './components/tokens.css'
import { type Component } from 'vue'
import { startPages } from './shell/pages'

// A folder with a component of its own name is a page; each is loaded when it is first opened.
const files = import.meta.glob<{ default: Component }>('./pages/*/*/*.vue')
const pages = Object.fromEntries(
  Object.entries(files).flatMap(([path, load]) => {
    const [, folder, file] = path.match(/(\w+)\/(\w+)\.vue$/)!
    return folder === file ? [[file!, load]] : []
  }),
)

startPages({ pages, tabs: ['index', 'moreFunctionManage', 'me'], first: 'login' })
createApp(App).use(createPinia()).mount('#app')
