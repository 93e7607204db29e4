import { PROCESSING_EVENT } from '@lathmere/common'
import type { Report } from '@lathmere/framework'
import type { VrInfo } from './info'

const PEDAL = '5'
const WAITING: readonly string[] = [PROCESSING_EVENT.BEFORE_START, PROCESSING_EVENT.PAUSE_PROCESS]

/** Somebody has pressed the pedal for nothing: the cover is open. The machine itself does not say so. */
export const isPedalIgnored = (info: VrInfo, { module, type, info: button }: Report): boolean =>
  module === 'BUTTON' &&
  type === 'SHOERT_PRESS' &&
  button === PEDAL &&
  WAITING.includes(info.status) &&
  !!(info.isCoverOpen && info.gapCheckWithKey && !info.gapCheck)
