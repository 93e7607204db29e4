export { openWizard } from './open-wizard'
export type { WizardStep } from './step'
export { default as Wizard } from './Wizard.vue'
