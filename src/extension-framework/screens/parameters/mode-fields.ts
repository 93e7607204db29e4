import type { FieldOption } from '@/kit'
import { isModeAvailable } from './mode-availability'

type ListOf<T> = T[] | (() => T[])
const listOf = <T>(list: ListOf<T> | undefined): T[] => (typeof list === 'function' ? list() : (list ?? []))

export interface ModeForm {
  ext: { id: string }
  deviceInfo?: { power?: unknown }
  modeOptions?: ListOf<FieldOption>
  processTypes?: ListOf<{ value: string }>
}

/** Fields that forms have, and this application has no screens for. */
export const isOffered = (field?: string): boolean => field !== 'captureGroup'

/** What the fields of a mode's form learn of the machine, by their names. */
export function modeFieldAttrs(field: string | undefined, form: ModeForm): Record<string, unknown> {
  const { ext, deviceInfo, modeOptions, processTypes } = form
  if (field === 'mode')
    return {
      options: listOf(modeOptions).map((option) =>
        isModeAvailable(ext.id, option.value) ? option : { ...option, status: 'disable', disabled: true },
      ),
    }
  if (field !== 'material') return {}
  return { power: deviceInfo?.power ?? 0, processTypes: listOf(processTypes).map(({ value }) => value) }
}
