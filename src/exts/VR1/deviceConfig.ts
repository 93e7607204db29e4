import { VR1_TRAITS } from '../vr1-series/traits'

export const deviceConfig = {
  ...{ id: 'VR1', name: 'VR1', code: 'VR1', status: 'enabled', sno: 5 },
  ...{ deviceWifi: 'Quorvel_VR1_XXXXXX', traits: VR1_TRAITS },
}
