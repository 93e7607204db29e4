import { deviceCard } from '@lathmere/framework'
import { VR3_TRAITS, vr3Look } from '../vr3-series/traits'

/** Sold as a VR3, and chosen as one: which of them it is, the machine tells. */
export const deviceConfig = {
  ...deviceCard({
    ...vr3Look('VR3'),
    traits: VR3_TRAITS,
    extId: 'QX403',
    sno: 3,
    deviceWifi: 'Quorvel_VR3_XXXXXX',
  }),
  status: 'disabled',
}
