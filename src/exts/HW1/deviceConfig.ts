/*
 * Builds the HW1's device card from its look and the flatbed traits, with `newcomer` switched off.
 */
import { deviceCard } from '@lathmere/framework'
import { FLATBED_TRAITS } from '../flatbed/traits'
import { look } from './look'

export const deviceConfig = deviceCard({
  ...look,
  traits: { ...FLATBED_TRAITS, newcomer: false },
  extId: 'HW1',
  sno: 11,
  deviceWifi: 'Quorvel_HW1_XXXXXX',
})
