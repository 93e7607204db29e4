import { onMounted, onUnmounted, ref, type Ref } from 'vue'

/** The distance from which an element counts as near, so that it is ready when it comes into view. */
const AHEAD = '100%'

const watched = new WeakMap<Element, Ref<boolean>>()
let observer: IntersectionObserver | undefined

function createObserver(): IntersectionObserver {
  const noteChanges = (entries: IntersectionObserverEntry[]) => {
    for (const { target, isIntersecting } of entries) watched.get(target)!.value = isIntersecting
  }
  return new IntersectionObserver(noteChanges, { rootMargin: AHEAD, scrollMargin: AHEAD })
}

/** Whether an element of a component is on the screen or near it: what only costs room elsewhere can wait until then. */
export function useNear(element: Readonly<Ref<Element | null>>): Readonly<Ref<boolean>> {
  const isNear = ref(false)
  let target: Element
  onMounted(() => {
    target = element.value!
    watched.set(target, isNear)
    observer ??= createObserver()
    observer.observe(target)
  })
  onUnmounted(() => observer?.unobserve(target))
  return isNear
}
