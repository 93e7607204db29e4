import type { Traits } from '@lathmere/framework'

export const VR1_TRAITS: Traits = {
  ...{ placing: 'live frame', headIsIdentity: false, silentUntil: '' },
  ...{ signOfLife: 'heartbeat', wifiSetup: '/net/set_wifi' },
}
