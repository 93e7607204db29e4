export { processingFields } from './form/processing-fields'
export { default as QForm } from './form/QForm.vue'
export { resolveFields } from './form/resolve-fields'
export type { HelpContent } from './widgets/help'
export { readSampleValues } from './widgets/material-message'
export { isItemDisabled, isItemVisible } from './rules'
export type {
  FieldAttrs,
  FieldOption,
  FieldTip,
  FormHandler,
  FormContext,
  FormItem,
  FormValues,
  ListedMaterial,
  SavedParams,
} from './types'
