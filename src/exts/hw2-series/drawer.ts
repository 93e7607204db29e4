import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { explainBy, type Check } from '@lathmere/framework'
import type { Hw2 } from './info'
import { subTypeOf } from './kinds'

const OPEN: readonly string[] = [MODE.LASER_CONVEYOR_FEEDER, MODE.FREE_PLANE, MODE.SCREEN_PRINT]
const CLOSED: readonly string[] = [MODE.LASER_PLANE, MODE.HONEYCOMB_PANEL]

/** Whether the drawer under the bed has to be open; nothing where it may stand as it likes. */
function mustBeOpen(snCode: string, mode: string): boolean | undefined {
  if (subTypeOf(snCode) === '001') return false
  return OPEN.includes(mode) || (CLOSED.includes(mode) ? false : undefined)
}

const drawer = (isOpen: boolean): Check<Hw2> => ({
  name: isOpen ? 'drawerOpen' : 'drawerClose',
  refuses: ({ driver, info: { isCheckDrawer, isDrawerOpen, snCode } }, { job }) =>
    !!driver && !!job && isCheckDrawer && isDrawerOpen === !isOpen && mustBeOpen(snCode, job.mode) === isOpen,
  explain: explainBy(isOpen ? 'device.process.drawer_is_close' : 'device.process.drawer_is_open'),
})

export const drawerInPlace = [drawer(true), drawer(false)]
