export * from './base'
export * from './components'
export * from './modal'
export { installKit } from './install'
