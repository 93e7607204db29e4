export { default as Toast } from './Toast.vue'
export type { ToastOptions } from './presets'
export * from './show-toast'
