export { vr1 } from './model'
