export { default as AccessoryHelp } from './AccessoryHelp.vue'
export { default as AccessoryList } from './AccessoryList.vue'
export { findAccessories } from './find-accessories'
export { useAccessorySettings } from './use-accessory-settings'
