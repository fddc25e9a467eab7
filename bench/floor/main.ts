// The emptiest page that the app's libraries allow: what the app's own times are measured against.
import { createPinia } from 'pinia'
import { Button } from 'vant'
import 'vant/es/button/style'
import { createApp, h } from 'vue'

createApp({ render: () => h(Button, { type: 'primary' }, () => '好') })
  .use(createPinia())
  .mount('#app')
