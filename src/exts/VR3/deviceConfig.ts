import { deviceCard } from '@lathmere/framework'
import { VR3_TRAITS, vr3Look } from '../vr3-series/traits'

export const deviceConfig = deviceCard({
  ...vr3Look('VR3'),
  traits: VR3_TRAITS,
  extId: 'VR3',
  sno: 3,
  deviceWifi: 'Quorvel_VR3_XXXXXX',
})
