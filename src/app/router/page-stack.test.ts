// @vitest-environment jsdom
import { createApp, defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { BaseViewModel, PageStack, useViewModel } from '../view-model'
import { PAGE_KEY } from './config'
import { watchArrival } from './arrival'
import { pageStackPlugin } from './page-stack-plugin'
import ViewPageStack from './ViewPageStack'

class Visit extends BaseViewModel<{ text: string }> {
  protected createState() {
    return { text: '' }
  }
  protected setEventHandler() {}
}

/** The view model of the page that is shown. */
let shown: Visit

/**
 * Every route needs a component of its own: Vue would reuse the instance of a shared one, setup
 * would not run again and shown would keep the previous page's view model.
 */
const page = () =>
  defineComponent({
    setup() {
      shown = useViewModel(Visit)
      return () => h('p')
    },
  })

test('going back finds a page as it was left; going there anew does not', async () => {
  const history = createMemoryHistory()
  // Installing the router navigates to the history's location, which would otherwise be '/', a
  // path without a route here.
  history.replace('/list')
  const router = createRouter({
    history,
    routes: ['/list', '/edit', '/done'].map((path) => ({ path, component: page() })),
  })
  const app = createApp(() =>
    h(RouterView, null, { default: ({ Component }: any) => h(ViewPageStack, () => Component && [h(Component)]) }),
  )
  // The plugin comes first so that its guard already stands when the router starts that
  // navigation; the first page needs a key too.
  app.use(pageStackPlugin, { router })
  app.use(router)
  const keyOf = () => router.currentRoute.value.query[PAGE_KEY]
  await router.isReady()
  app.mount(document.createElement('div'))
  const list = shown
  const listKey = keyOf()
  expect(listKey).toMatch(/^\w{8}$/)
  list.updateState({ text: 'half written' })

  await router.push('/edit?file=a')
  const edit = shown
  expect(router.currentRoute.value.query).toEqual({ file: 'a', [PAGE_KEY]: keyOf() })
  await router.replace('/done')
  // Replacing swaps the history entry but still puts a page on the stack: list, edit and done make
  // three.
  expect(PageStack.getInstance().stack).toHaveLength(3)

  router.back()
  await vi.waitFor(() => expect(shown).toBe(list))
  expect(router.currentRoute.value.path).toBe('/list')
  expect(keyOf()).toEqual(listKey)
  expect(shown.uiState.text).toBe('half written')
  expect(PageStack.getInstance().stack).toEqual([{ key: listKey }])

  await router.push('/edit')
  expect(shown).not.toBe(edit)
  await router.push('/done')
  // The second tap is ignored while the first is on its way. Otherwise both would lead to the list
  // at index 0 instead of the edit page at index 1.
  for (const _tap of [1, 2]) router.back()
  await vi.waitFor(() => expect(keyOf()).toBe(PageStack.getInstance().stack[1].key))
})

test('who waits for the user to arrive comes after the page to which he is going', async () => {
  let arrive: (component: any) => void
  // The router awaits this loader, so the way to /edit stays unfinished until arrive is called.
  const open = vi.fn(
    () =>
      new Promise<any>((resolve) => {
        arrive = resolve
      }),
  )
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/edit', component: open }, ...['/', '/done'].map((path) => ({ path, component: page() }))],
  })
  const arrival = watchArrival(router)
  await router.push('/')
  await arrival()
  void router.push('/edit')
  await vi.waitFor(() => expect(open).toHaveBeenCalled())
  const done = arrival().then(() => router.push('/done'))
  arrive!(page())
  await done
  // Going back reaches /edit only if that page was entered before /done; a push made on the way
  // would have cancelled it.
  router.back()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/edit'))
})
