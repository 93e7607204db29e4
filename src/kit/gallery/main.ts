import { createApp } from 'vue'
import { installKit } from '../install'
import Gallery from './Gallery.vue'

// No language tables here: the last word of a key shows where its text will stand.
const translate = (key: string) => (/^[\w.-]+$/.test(key) ? key.split('.').at(-1)!.replace(/[_-]/g, ' ') : key)

const app = createApp(Gallery)
installKit(app, { translate, language: () => 'en-US' })
app.mount('#app')
