export { default as Wizard } from './Wizard.vue'
export type { WizardStep } from './step'
