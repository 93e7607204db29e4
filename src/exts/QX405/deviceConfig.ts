import { deviceCard } from '@lathmere/framework'
import { VR1_TRAITS, vr1Look } from '../vr1-series/traits'

export const deviceConfig = deviceCard({
  ...vr1Look('VR2'),
  traits: VR1_TRAITS,
  extId: 'QX405',
  sno: 5,
  deviceWifi: 'Quorvel_VR2_XXXXXX',
})
