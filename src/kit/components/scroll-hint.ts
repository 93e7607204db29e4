import { nextTick, onBeforeUnmount, ref, watch, type Ref } from 'vue'

/** Tells whether more of a scrolling area lies below; `measure` belongs on its scroll event. */
export function useScrollHint(area: Ref<HTMLElement | undefined>) {
  const moreBelow = ref(false)
  const measure = () => {
    const element = area.value
    moreBelow.value = !!element && element.scrollHeight - element.clientHeight - Math.ceil(element.scrollTop) > 1
  }
  const observer = new ResizeObserver(measure)
  watch(area, (now, before) => {
    if (before) observer.unobserve(before)
    if (now) {
      observer.observe(now)
      void nextTick(measure)
    }
  })
  onBeforeUnmount(() => observer.disconnect())
  return { moreBelow, measure }
}
