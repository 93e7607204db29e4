export { model } from './model'
