import { translate } from '../../base'
import type { FormValues as Values, ListedMaterial, SavedParams } from '../types'

/** A set of parameters as the material, the user's list or the user's hand gives it. */
type ParamChoice = {
  /** "customize", a plan of the material, or the id of a saved set. */
  value: string
  label: string
  data: Values
  isSaved?: boolean
}

export interface ParamSources {
  material?: Pick<ListedMaterial, 'processingData'>
  processingType?: string
  processingTypeList?: readonly {
    value: string
    filterPlanType?: (plans: readonly Values[], values: Values) => readonly Values[]
  }[]
  mode?: string
  elementValues?: Values
  saved?: readonly SavedParams[]
  /** Other names for plans of the material. */
  planNames?: Readonly<Record<string, string>>
}

const PLAN_LABELS: Readonly<Record<string, string | undefined>> = {
  official: 'device.material.planType.official',
  standard: 'device.material.planType.standard',
  smaller: 'device.material.planType.smaller',
  large: 'device.material.planType.large',
  blue: 'device.material.planType.blue',
  red: 'device.material.planType.red',
  red_fiber: 'device.material.planType.red_fiber',
}
// The cloud may name newer plans, and sends their texts too.
// eslint-disable-next-line lathmere/whole-keys
const planLabel = (plan: string) => PLAN_LABELS[plan] ?? `device.material.planType.${plan}`

export const CUSTOMIZE = 'customize'
const OFFICIAL = 'official'

/** The recommended plans, the user's own values, and the saved sets, in the order in which they are offered. */
export function paramChoices(sources: ParamSources): ParamChoice[] {
  const { material, processingType = '', processingTypeList, mode, elementValues, saved = [], planNames = {} } = sources
  const plans = material?.processingData?.[processingType] ?? []
  const filter = processingTypeList?.find(({ value }) => value === processingType)?.filterPlanType
  const offered = filter
    ? filter(plans, { mode, ...elementValues }).toReversed()
    : [...plans].sort((a, b) => (a.planType < b.planType ? -1 : 1))
  return [
    ...offered.map((data) => ({
      value: data.planType,
      label: translate(planLabel(planNames[data.planType] ?? data.planType)),
      data,
    })),
    { value: CUSTOMIZE, label: translate('device.parameter_panel.user_defined'), data: {} },
    ...saved
      .filter((set) => set.processingType === processingType)
      .map(({ id, name, data }) => ({ value: id, label: name, data, isSaved: true })),
  ]
}

/** The choice that an element's values stand for. */
export const currentChoice = (value?: string | null, planType?: string | null): string =>
  value === OFFICIAL ? planType || OFFICIAL : value || planType || CUSTOMIZE
