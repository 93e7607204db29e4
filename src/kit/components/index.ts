// Actions and rows
export { default as Button } from './Button.vue'
export { default as Cell } from './Cell.vue'
export { default as CellGroup } from './CellGroup.vue'
export { default as Divider } from './Divider.vue'
export { default as Loading } from './Loading.vue'
export { default as SafeHtml } from './SafeHtml'
export { default as Tag } from './Tag.vue'

// Floating views
export { default as Popup } from './popup/Popup.vue'
export * from './dialog'
export * from './toast'
export { default as Tooltip } from './tooltip/Tooltip.vue'

// Values
export { default as Input } from './input/Input.vue'
export { default as NumberKeypad } from './input/NumberKeypad.vue'
export * from './number'
