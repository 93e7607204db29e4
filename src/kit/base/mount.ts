import {
  createVNode,
  getCurrentInstance,
  proxyRefs,
  reactive,
  render,
  type AppContext,
  type Component,
  type ComponentInternalInstance,
} from 'vue'

let kitContext: AppContext | null = null

/** The application whose plugins and components every view shown from code uses. */
export const setKitContext = (context: AppContext | null): void => {
  kitContext = context
}

type Exposed = Record<string, any>

function mountInto(container: Element, component: Component, props: object | null, context: AppContext | null) {
  const view = createVNode(component, props as Record<string, unknown> | null)
  view.appContext = context
  // First into the page: only there can the component take the focus and be measured.
  document.body.appendChild(container)
  render(view, container)
  return view.component as ComponentInternalInstance
}

function removeContainer(container: Element) {
  render(null, container)
  container.remove()
}

const emitsClosed = (component: Component) => {
  const { emits } = component as { emits?: string[] | object }
  return Array.isArray(emits) ? emits.includes('closed') : !!emits && 'closed' in emits
}

/**
 * Shows a dialog in a container of its own until it emits "close", which also tells the caller. A dialog that
 * emits "closed" after it has faded out is kept until then, and is removed by it in any case.
 */
export function mountDialog(
  component: Component,
  props: Record<string, unknown> & { onClose?: (...args: never[]) => void } = {},
  context: AppContext | null = kitContext,
  container: Element = document.createElement('div'),
): { exposed: Exposed | null; unmount(): void } {
  let mounted = true
  const unmount = () => {
    if (mounted) removeContainer(container)
    mounted = false
  }
  const onClose = (...args: never[]) => {
    if (!emitsClosed(component)) unmount()
    props.onClose?.(...args)
  }
  const instance = mountInto(container, component, { ...props, onClose, onClosed: unmount }, context)
  return { exposed: instance.exposed, unmount }
}

/** Shows a component in a view tree of its own, until `unmount` is called. */
export function mountComponent(component: Component): { instance: Exposed; unmount(): void } {
  const container = document.createElement('div')
  const view = mountInto(container, component, null, kitContext)
  return { instance: proxyRefs(view.exposed ?? {}), unmount: () => removeContainer(container) }
}

export interface PopupState {
  show: boolean
  transitionAppear?: boolean
  [option: string]: unknown
}

const CLOSE_CALLBACK_DELAY = 200

/** State and operations of a popup that is opened from code; the operations are also exposed on the mounted root. */
export function usePopupState() {
  const state = reactive<PopupState>({ show: false })
  const toggle = (show: boolean) => {
    state.show = show
  }
  const open = (options: object) => {
    Object.assign(state, options, { transitionAppear: true })
    toggle(true)
  }
  const close = (callback?: () => void) => {
    toggle(false)
    if (callback) setTimeout(callback, CLOSE_CALLBACK_DELAY)
  }
  const instance = getCurrentInstance()
  if (instance) instance.exposed = Object.assign(instance.exposed ?? {}, { open, close, toggle })
  return { state, open, close, toggle }
}
