import { isPad, type FieldAttrs, type FieldOption, type FieldTip, type FormValues } from '@/kit'
import type { Machine } from '../../machine/machine'
import { modeTip, typesOf } from '../../machine/offers'
import { isModeAvailable } from './mode-availability'

/** Pictures of the bed are taken beside the form, for which phones have no room. */
export const isOffered = (field?: string): boolean => field !== 'captureGroup' || isPad()

/** The modes of the machine; those that can't be chosen here are named all the same. */
export const modesOf = ({ model, info }: Machine): FieldOption[] =>
  model.modes
    .filter(({ isFor }) => !isFor || isFor(info))
    .map((option) => (isModeAvailable(option) ? { ...option } : { ...option, status: 'disable', disabled: true }))

/** What the fields of a mode's form learn of the machine, by their names. */
export function modeFieldAttrs(field: string | undefined, machine: Machine, mode: string): FieldAttrs {
  if (field === 'mode') return { options: modesOf(machine) }
  if (field !== 'material') return {}
  return { power: machine.info.power, processTypes: typesOf(machine, { mode }).map(({ value }) => value) }
}

/** What the user has to look after in a mode, and with a material. */
export function fieldTip(field: string | undefined, machine: Machine, values: FormValues): FieldTip | undefined {
  const { app } = machine
  if (field === 'mode') {
    const tip = modeTip(machine, app.editor.page)
    const { link } = tip ?? {}
    return tip && { ...tip, link: typeof link === 'function' ? () => link(machine) : link }
  }
  if (field !== 'material' || !app.form.materials.find(({ id }) => id === values.material)?.isMirror) return undefined
  return {
    text: 'device.material.mirror_tips',
    linkText: 'device.material.mirror_jump_tips',
    link: '/community/NL3/tips-vinyl',
  }
}
