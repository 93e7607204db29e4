export * from './base'
export * from './components'
export { installKit } from './install'
