/*
 * Describes the machine's card: the series' look and traits under its own id.
 */
import { deviceCard } from '@lathmere/framework'
import { HW2_TRAITS, hw2Look } from '../hw2-series/traits'

export const deviceConfig = deviceCard({
  ...hw2Look('HW3'),
  traits: HW2_TRAITS,
  extId: 'HW3',
  sno: 1,
  deviceWifi: 'Quorvel_HW3_XXXXXX',
})
