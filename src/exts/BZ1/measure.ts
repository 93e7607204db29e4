import { driverOf, tellMeasured } from '@lathmere/framework'
import type { Bz1Driver } from './driver'
import type { Point } from './head'
import type { Bz1 } from './info'

/** Has the probe find how far the head has to sink, and tells the user how it goes. Nothing when that failed. */
export async function measureDistance(machine: Bz1, place?: Point): Promise<number | undefined> {
  const hide = machine.host.show({ key: 'device.common.Automatic_measurement', options: { duration: 0 } })
  try {
    return await tellMeasured(machine, async () => driverOf<Bz1Driver>(machine).distanceTo(place))
  } finally {
    hide()
  }
}
