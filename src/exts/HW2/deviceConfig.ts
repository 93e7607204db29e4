/*
 * Fills the HW2's device card from the look and traits of its series.
 */
import { deviceCard } from '@lathmere/framework'
import { HW2_TRAITS, hw2Look } from '../hw2-series/traits'

export const deviceConfig = deviceCard({
  ...hw2Look('HW2'),
  traits: HW2_TRAITS,
  extId: 'HW2',
  sno: 6,
  deviceWifi: 'Quorvel_HW2_XXXXXX',
})
