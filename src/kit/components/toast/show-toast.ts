import { h, reactive, shallowReactive } from 'vue'
import { mountComponent, type Size } from '../../base'
import { TOAST_DEFAULTS, type ToastOptions, type ToastPreset } from './presets'
import Toast from './Toast.vue'

export interface ShowToastOptions extends ToastOptions {
  uniqueId?: string
  onClose?: () => void
  onOpened?: () => void
}

/** A toast that was shown from code. */
export interface ToastHandle {
  readonly id: string
  /** Writing it changes the text on screen and starts its time again. */
  message: Size | undefined
  getShow(): boolean
  /** Hides the toast. */
  close(): void
  /** Takes the toast away at once and calls none of its callbacks. */
  remove(): void
  /** Runs when the toast has left the page, however it went. */
  onGone?: () => void
}

interface LiveToast extends ToastHandle {
  preset: ToastPreset
  open(options: ShowToastOptions): void
}

const live = shallowReactive(new Set<LiveToast>())
const several: Record<ToastPreset, boolean> = { vrk: true, dv: true }

function mountToast(preset: ToastPreset, options: ShowToastOptions): LiveToast {
  const state = reactive<ShowToastOptions & { show: boolean }>({ ...options, show: true })
  const remove = () => {
    if (!live.delete(toast)) return
    unmount()
    toast.onGone?.()
  }
  const toast: LiveToast = {
    preset,
    get id() {
      return state.uniqueId ?? ''
    },
    get message() {
      return state.message
    },
    set message(text) {
      state.message = text
    },
    getShow: () => state.show,
    open: (next) => void Object.assign(state, next, { show: true }),
    close: () => {
      state.show = false
    },
    remove,
  }
  const onShow = (show: boolean) => {
    state.show = show
  }
  const { unmount } = mountComponent({
    render: () => h(Toast, { ...state, preset, 'onUpdate:show': onShow, onClosed: remove }),
  })
  live.add(toast)
  return toast
}

function showPreset(preset: ToastPreset, given: ShowToastOptions | Size): ToastHandle {
  const own = typeof given === 'object' ? given : { message: given }
  const options = { ...TOAST_DEFAULTS[preset], ...own, teleport: findContainer(own.teleport) }
  const reused = several[preset] ? undefined : [...live].findLast((toast) => toast.preset === preset)
  reused?.open(options)
  return reused ?? mountToast(preset, options)
}

/** A place that is not on the page now would swallow the toast. */
const findContainer = (target: ToastOptions['teleport']) =>
  typeof target === 'string' && !document.querySelector(target) ? 'body' : (target ?? 'body')

export const showToast = (options: ShowToastOptions | Size): ToastHandle => showPreset('vrk', options)
export const showDvToast = (options: ShowToastOptions | Size): ToastHandle => showPreset('dv', options)

/** Says whether toasts may stand beside each other; else a toast takes the place of the one on screen. */
export const allowMultipleToast = (allow = true): void => {
  several.vrk = allow
}
export const allowMultipleDvToast = (allow = true): void => {
  several.dv = allow
}

/** Hides all toasts that `showToast` opened. */
export const closeToast = (): void => live.forEach((toast) => toast.preset === 'vrk' && toast.close())

/** Takes away the toasts of the modal services that have this id. */
export const removeDvToasts = (id: string): void =>
  live.forEach((toast) => toast.preset === 'dv' && toast.id === id && toast.remove())
