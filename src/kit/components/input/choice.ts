import { inject, provide, type InjectionKey } from 'vue'

/** Group of radios or checkboxes, as far as they need it. */
interface ChoiceGroup {
  readonly name: string
  readonly disabled: boolean
  readonly shape?: string
  isChosen(value: unknown): boolean
  choose(value: unknown): void
}

const RADIOS: InjectionKey<ChoiceGroup> = Symbol('radio-group')
const CHECKBOXES: InjectionKey<ChoiceGroup> = Symbol('checkbox-group')

let count = 0
export const newGroupName = (): string => `vrk-choice-${++count}`

export const provideRadios = (group: ChoiceGroup): void => provide(RADIOS, group)
export const provideCheckboxes = (group: ChoiceGroup): void => provide(CHECKBOXES, group)
export const useRadios = () => inject(RADIOS, null)
export const useCheckboxes = () => inject(CHECKBOXES, null)
