import { toFixedNumber } from '@lathmere/common'
import { outdateBedPhoto, type Report } from '@lathmere/framework'
import { isPedalIgnored } from '../vr/pedal'
import { showThickness } from '../vr/thickness'
import type { Vr3 } from './info'

/** Somebody has ended a focus at the machine: "Button" by its key, "Gap" by its lid. */
export class HeadStopped extends Error {
  constructor(readonly reason: string) {
    super(`the head was stopped: ${reason}`)
  }
}

/** Height of the head, in millimetres, when it is in focus on the bare bed. */
export const REST = 8

/** The material on which a head at this height is in focus. */
export const thicknessAt = (z: number): number => toFixedNumber(Math.max(0, z - REST), 1)

export function followHead(machine: Vr3): void {
  const { z } = machine.info
  if (machine.driver && z) showThickness(machine, thicknessAt(z))
}

/** The machine's scale of its light begins at 20; users see a percentage. */
export const brightnessOf = (percent: number): number => (percent ? Math.round(((percent - 1) * 235) / 99 + 20) : 0)
export const percentOf = (brightness = 0): number => (brightness ? Math.round(((brightness - 20) * 99) / 235 + 1) : 0)

const FOCUS_KEYS: readonly unknown[] = ['3', '4']

/** What an extinguisher lacks, by its report, and how the maker calls that. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = { 2: 'F4', 3: 'F3' }

/** What the user learns from a report. */
export function onReport(machine: Vr3, report: Report): void {
  const { module, type, info } = report
  if (isPedalIgnored(machine.info, report)) machine.host.showToast('device.process.gap_check_close_tips', 'warning')
  if (module === 'LASER_HEAD') followHead(machine)
  const code = module === 'FIREBOX_V1_5' && type === 'NEED_MAINTAIN' && EXTINGUISHER[String(info)]
  if (code) machine.host.track('getFireBox', { code })
  // A head that was moved at the machine makes the photo of the bed outdated.
  if (module === 'BUTTON' && type === 'PRESS_UP' && FOCUS_KEYS.includes(info) && machine.host.editor.isPhotoShown)
    outdateBedPhoto(machine)
}
