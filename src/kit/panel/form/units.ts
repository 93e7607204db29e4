import type { FormItem } from '../types'

/** The unit that a field shows after its number: its own, or the one in the brackets of its label. */
export function unitOf({ widgetAttrs = {}, unitExtra, suffix }: FormItem): string | undefined {
  const given = widgetAttrs.unit || widgetAttrs.suffix || (typeof suffix === 'string' ? suffix : undefined)
  if (given) return given
  return typeof unitExtra === 'string' ? unitExtra.trim().replace(/^\((.*)\)$/, '$1') || undefined : undefined
}
