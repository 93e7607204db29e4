import type { Display } from './display'
import { newGroupTag, type DisplayType } from './types'

/** A display, or a group as the list of its members. */
export type DisplayUnit<T> = T | T[]

export function splitValidDisplays<T extends { isWorthKeeping?(): boolean }>(
  displays: readonly T[],
): { validDisplays: T[]; invalidDisplays: T[] } {
  const isValid = (display: T) => display.isWorthKeeping?.() ?? true
  return {
    validDisplays: displays.filter(isValid),
    invalidDisplays: displays.filter((display) => !isValid(display)),
  }
}

/** Destroys the displays that are not worth keeping, and answers the others. */
export function destroyInvalidDisplays<T extends Display>(displays: readonly T[]): T[] {
  const { validDisplays, invalidDisplays } = splitValidDisplays(displays)
  for (const display of invalidDisplays) display.destroy({ children: true })
  return validDisplays
}

function assignGroupTag<T extends { groupTag?: string }>(displays: T[], tag = newGroupTag()): T[] {
  for (const display of displays) display.groupTag = tag
  return displays
}

/** Single displays first come single, groups follow as lists, in the order in which their tags appear. */
export function groupByGroupTag<T extends { groupTag?: string }>(displays: readonly T[]): DisplayUnit<T>[] {
  const units: DisplayUnit<T>[] = []
  const groups = new Map<string, T[]>()
  for (const display of displays) {
    const tag = display.groupTag
    if (!tag) units.push(display)
    else if (groups.has(tag)) groups.get(tag)!.push(display)
    else groups.set(tag, [display])
  }
  for (const members of groups.values()) units.push(members.length > 1 ? members : members[0])
  return units
}

/** Gives every unit a new tag; the callback may carry the old tag's record over. */
export function regroupDisplays<T extends { groupTag?: string }>(
  displays: readonly T[],
  onNewTag?: (newTag: string, oldTag: string | undefined) => void,
): void {
  for (const unit of groupByGroupTag(displays)) {
    const members = Array.isArray(unit) ? unit : [unit]
    const oldTag = members[0].groupTag
    const newTag = newGroupTag()
    assignGroupTag(members, newTag)
    onNewTag?.(newTag, oldTag)
  }
}

export const filterDisplaysByType = <T extends { type: DisplayType }>(
  displays: readonly T[],
  { include = [], exclude = [] }: { include?: readonly DisplayType[]; exclude?: readonly DisplayType[] } = {},
): T[] => displays.filter(({ type }) => (include.length === 0 || include.includes(type)) && !exclude.includes(type))

export const anyLockRatio = (displays: readonly { lockRatio: boolean }[]): boolean =>
  displays.some((display) => display.lockRatio)
