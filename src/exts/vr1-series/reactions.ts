import { isFraming, stopFraming, type Page } from '@lathmere/framework'
import { firstFrame, framingWays } from './config'
import type { Vr1 } from './info'

/** Each mode has its own ways to trace a frame. */
export function pageChanged(machine: Vr1, { mode }: Page, before?: Page): void {
  const { frame } = machine.info
  const isOther = !!before && before.mode !== mode
  if (isOther || !framingWays(mode).some((way) => way === frame?.mode)) machine.update({ frame: firstFrame(mode) })
  if (!isOther || !isFraming(machine as never)) return
  void stopFraming(machine as never)
  machine.host.tell('device.vr1.walk_border_follow_stop')
}
