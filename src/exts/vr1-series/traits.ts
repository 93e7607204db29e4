import type { MachineLook, Traits } from '@lathmere/framework'

export const VR1_TRAITS: Traits = {
  placing: 'live frame',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'heartbeat',
  wifiSetup: '/net/set_wifi',
}

export const vr1Look = (label: string): MachineLook => ({
  label,
  accent: '#7a5cff',
  hasLid: true,
  lights: ['yellow', 'blue_white'],
})
