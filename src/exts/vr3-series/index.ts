export { vr3 } from './model'
