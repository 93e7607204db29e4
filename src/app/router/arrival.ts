import { shallowRef, watch } from 'vue'
import { isNavigationFailure, NavigationFailureType, type Router } from 'vue-router'

/** Answers who waits until the user is where he is going: a page that opens on the way would take the place of his. */
export function watchArrival(router: Router): () => Promise<void> {
  const isOnWay = shallowRef(false)
  router.beforeEach(() => {
    isOnWay.value = true
  })
  router.afterEach((_to, _from, failure) => {
    // Another way has begun.
    isOnWay.value = isNavigationFailure(failure, NavigationFailureType.cancelled)
  })
  router.onError(() => {
    isOnWay.value = false
  })
  return async () => {
    if (isOnWay.value) await new Promise<unknown>((arrive) => watch(isOnWay, arrive, { once: true }))
  }
}
