// An almost empty page with the libraries of the app. The app's loading times are compared with its own.
import { createPinia } from 'pinia'
import { Button } from 'vant'
import 'vant/es/button/style'
import { createApp, h } from 'vue'

createApp({ render: () => h(Button, { type: 'primary' }, () => '好') })
  .use(createPinia())
  .mount('#app')
