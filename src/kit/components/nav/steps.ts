import type { InjectionKey } from 'vue'

type StepStatus = 'finish' | 'process' | 'waiting'

interface StepsContext {
  readonly active: number
  readonly type: string
  readonly activeColor?: string
  readonly inactiveColor?: string
  readonly finishColor?: string
  readonly errorColor?: string
  /** Gives the step its place in the row. */
  join(step: symbol): { readonly index: number; leave(): void }
  onClickStep(index: number): void
}

export const STEPS: InjectionKey<StepsContext> = Symbol('steps')

export const stepStatus = (index: number, active: number): StepStatus =>
  index < active ? 'finish' : index === active ? 'process' : 'waiting'
