import { outdateBedPhoto, type Report } from '@lathmere/framework'
import type { Vr3 } from './info'

/** Somebody has ended a focus at the machine: "Button" by its key, "Gap" by its lid. */
export class HeadStopped extends Error {
  constructor(readonly reason: string) {
    super(`the head was stopped: ${reason}`)
  }
}

/** The machine's scale of its light begins at 20; users see a percentage. */
export const brightnessOf = (percent: number): number => (percent ? Math.round(((percent - 1) * 235) / 99 + 20) : 0)
export const percentOf = (brightness = 0): number => (brightness ? Math.round(((brightness - 20) * 99) / 235 + 1) : 0)

const FOCUS_KEYS: readonly unknown[] = ['3', '4']

/** What an extinguisher lacks, by its report, and how the maker calls that. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = { 2: 'F4', 3: 'F3' }

/** Who moves the head at the machine sees the bed otherwise on his photo. */
export function onReport(machine: Vr3, { module, type, info }: Report): void {
  const code = module === 'FIREBOX_V1_5' && type === 'NEED_MAINTAIN' && EXTINGUISHER[String(info)]
  if (code) machine.host.track('getFireBox', { code })
  if (module === 'BUTTON' && type === 'PRESS_UP' && FOCUS_KEYS.includes(info) && machine.host.editor.isPhotoShown)
    outdateBedPhoto(machine)
}
