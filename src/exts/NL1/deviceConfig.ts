import { deviceCard } from '@lathmere/framework'
import { look } from './look'
import { TRAITS } from './traits'

export const deviceConfig = deviceCard({
  ...look,
  traits: TRAITS,
  extId: 'NL1',
  sno: 10,
  deviceWifi: 'Quorvel_NL1_XXXXXX',
})
