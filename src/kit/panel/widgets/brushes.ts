/*
 * Turns brush records into select options: groups and office brushes get translated names, other
 * brushes keep their label as text.
 */
import { translate } from '../../base'
import type { SelectOption } from '../../components'
import type { PenFieldOption } from '../field-kinds'

export const DEFAULT_BRUSH = 'Office brush 1 black'

const brushName = ({ office, colorName, label }: PenFieldOption | SelectOption): string =>
  office ? translate(`${colorName ?? ''}`) : `${label}`

/**
 * A `colorGroup` array wins over `brushColor`. With neither, the result is an empty list, so a
 * caller can loop over it without a check.
 */
export const brushColors = ({ colorGroup, brushColor }: PenFieldOption | SelectOption): string[] =>
  Array.isArray(colorGroup) ? colorGroup.map(({ color }) => color) : typeof brushColor === 'string' ? [brushColor] : []

/** Groups without brushes are left out. */
export const brushGroups = (groups: readonly PenFieldOption[] = []): SelectOption[] =>
  groups
    .filter(({ children }) => children?.length)
    .map((group) => ({
      ...group,
      label: translate(`${group.label}`),
      children: group.children!.map((brush) => ({ ...brush, label: brushName(brush), children: undefined })),
    }))
