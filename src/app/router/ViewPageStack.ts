import { defineComponent, onMounted, onUpdated, type VNode } from 'vue'
import { useRoute } from 'vue-router'
import { PageStack } from '../view-model/page-stack'
import { Config, PAGE_KEY } from './config'

/** Stands around the router's page and keeps the page stack in step with what is shown. */
export default defineComponent({
  name: Config.componentName,
  setup(_, { slots }) {
    const route = useRoute()
    const pages = PageStack.getInstance()
    let shownKey = ''

    const push = () => {
      if (shownKey && !pages.has(shownKey)) pages.pushPage(shownKey)
    }
    onMounted(push)
    onUpdated(push)

    return () => {
      const content = slots.default?.() as VNode[] | undefined
      shownKey = String(route.query[PAGE_KEY] ?? '')
      // The user came back: what lay above is gone for good.
      const index = pages.getIndexByKey(shownKey)
      if (shownKey && index >= 0) pages.popPage(index)
      return content
    }
  },
})
