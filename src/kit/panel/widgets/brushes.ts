import { translate } from '../../base'
import type { SelectOption } from '../../components'
import type { FieldOption } from '../types'

export const DEFAULT_BRUSH = 'Office brush 1 black'
const OFFICIAL = 'Office brush'
/** An official brush without its colour: "Office brush 1". */
const NAME_LENGTH = 14

export interface BrushMessage {
  type?: string
  data?: any
}

/** Whether the chosen brush was switched off, deleted or changed by the brush manager. */
export function isBrushLost(value: string | null | undefined, { type, data }: BrushMessage): boolean {
  if (!value) return false
  if (type === 'offBrushSwitch') return value.slice(0, NAME_LENGTH) === data?.value
  if (type === 'cusBrushDelete') return value === data
  return type === 'cusBrushChange' && !value.startsWith(OFFICIAL)
}

export const brushName = ({ office, colorName, label }: FieldOption | SelectOption): string =>
  office ? translate(`${colorName ?? ''}`) : `${label}`

export const brushColors = ({ colorGroup, brushColor }: FieldOption | SelectOption): string[] =>
  Array.isArray(colorGroup) ? colorGroup.map(({ color }) => color) : typeof brushColor === 'string' ? [brushColor] : []

/** Groups without brushes are left out. */
export const brushGroups = (groups: readonly FieldOption[] = []): SelectOption[] =>
  groups
    .filter(({ children }) => children?.length)
    .map((group) => ({
      ...group,
      label: `${group.label}`,
      children: group.children!.map((brush) => ({ ...brush, label: brushName(brush), children: undefined })),
    }))
