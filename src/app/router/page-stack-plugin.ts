import type { App } from 'vue'
import type { RouteLocationNormalized, Router } from 'vue-router'
import { PageStack } from '../view-model/page-stack'
import { Config, newPageKey, PAGE_KEY } from './config'
import ViewPageStack from './ViewPageStack'

declare module 'vue' {
  interface GlobalComponents {
    ViewPageStack: typeof ViewPageStack
  }
}

type Action = 'push' | 'go' | 'replace' | 'back' | 'forward'

/** Gives every page that is opened a key of its own, which going back finds again. */
export const pageStackPlugin = {
  install(app: App, { router }: { router: Router }): void {
    if (!router) throw new Error('The page stack needs the router')
    app.component(Config.componentName, ViewPageStack)

    let action: Action = 'push'
    const remember =
      <Args extends unknown[], Result>(name: Action, navigate: (...args: Args) => Result) =>
      (...args: Args): Result => {
        action = name
        return navigate(...args)
      }
    router.push = remember('push', router.push)
    router.replace = remember('replace', router.replace)
    router.go = remember('go', router.go)
    router.back = goBackOnce(router, remember('back', router.back))
    router.forward = remember('forward', router.forward)

    router.beforeEach((to, from) => {
      const key = to.query[PAGE_KEY]
      if (key) {
        to.params[`${PAGE_KEY}-dir`] = PageStack.getInstance().has(String(key)) ? 'back' : 'forward'
        return true
      }
      return withNewKey(to, action === 'replace' || !from.query[PAGE_KEY])
    })
  },
}

/** The second of two hasty taps must not lead back a page too far. */
function goBackOnce(router: Router, goBack: () => void): () => void {
  let isOnWay = false
  const arrive = () => {
    isOnWay = false
  }
  router.afterEach(arrive)
  router.onError(arrive)
  return () => {
    if (isOnWay) return
    isOnWay = true
    // The step may have been one within a frame.
    setTimeout(arrive, 500)
    goBack()
  }
}

const withNewKey = ({ path, query, hash }: RouteLocationNormalized, replace: boolean) => ({
  path,
  hash,
  query: { ...query, [PAGE_KEY]: newPageKey() },
  replace,
})
