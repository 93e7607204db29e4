import { createApp } from 'vue'
import { installKit } from '../install'
import Gallery from './Gallery.vue'

const app = createApp(Gallery)
installKit(app)
app.mount('#app')
