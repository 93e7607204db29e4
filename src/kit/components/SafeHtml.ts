import { defineComponent, h } from 'vue'
import { isWebAddress, openLink } from '../base'
import { cleanMarkup } from './safe-markup'

/** Shows markup from tables and servers. Its links open outside the screen. */
export default defineComponent({
  name: 'SafeHtml',
  props: { html: { type: String, default: '' }, tag: { type: String, default: 'div' } },
  setup(props) {
    const onClick = (event: MouseEvent) => {
      const address = (event.target as Element).closest('a')?.getAttribute('href')
      if (!address) return
      event.preventDefault()
      if (isWebAddress(address)) openLink(address)
    }
    return () => h(props.tag, { innerHTML: cleanMarkup(props.html), onClick })
  },
})
