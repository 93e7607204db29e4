import { onScopeDispose, ref, type Ref } from 'vue'

/** Whether the phone has a network. */
export function useOnline(): Readonly<Ref<boolean>> {
  const isOnline = ref(navigator.onLine)
  const look = () => {
    isOnline.value = navigator.onLine
  }
  const events = ['online', 'offline']
  for (const event of events) window.addEventListener(event, look)
  onScopeDispose(() => events.forEach((event) => window.removeEventListener(event, look)))
  return isOnline
}
