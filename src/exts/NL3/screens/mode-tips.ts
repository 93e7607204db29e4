/*
 * Maps processing modes to the notices shown with them. A notice may carry a test on the
 * processing types in use, which lets free combination share the texts of the single modes without
 * showing them needlessly.
 */
import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { ModeTip } from '@lathmere/framework'
import type { Nl3 } from '../info'

function openInkTest({ app }: Nl3): void {
  app.track('buttonClick', { elementId: 'NL3Nozzle', type: 'topTips' })
  void app.router.push('/ink-print-head-test')
}

/**
 * Without a test of its own, as ink mode needs none; free combination spreads it into a copy that
 * has one.
 */
const INK: ModeTip<Nl3> = { text: 'device.nl2.ink_tip', linkText: 'device.nl2.ink_link_click', link: openInkTest }
const CUT: ModeTip<Nl3> = {
  text: 'device.nl2.active_cut_tip',
  isFor: (types) => types.includes(TYPE.ACTIVE_KNIFE_CUT),
}

/** Notices of what the user has to look after, by mode. */
export const MODE_TIPS: Readonly<Record<string, ModeTip<Nl3> | readonly ModeTip<Nl3>[]>> = {
  [MODE.INK_PRINT]: INK,
  [MODE.FREE_COMBINATION]: [{ ...INK, isFor: (types) => types.includes(TYPE.INK_PRINT) }, CUT],
  [MODE.KNIFE_COMBINE]: CUT,
  [MODE.LASER_CYLINDER]: { text: 'device.nl2.laser_cic_tip.content', link: '/doc/nl3/RA-FAQ' },
  [MODE.SCREEN_PRINT]: { text: 'device.bz1.screen_print_tip_new', link: '/doc/bz1/screen-learn-more' },
}
