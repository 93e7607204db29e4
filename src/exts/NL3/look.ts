import type { MachineLook, Traits } from '@lathmere/framework'

export const traits: Traits = {
  placing: 'frame',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'heartbeat',
  wifiSetup: '/net/set_wifi',
  newcomer: { otherWifi: 'Quorvel_NL1_XXXXXX' },
}

export const look: MachineLook = { label: 'NL3', accent: '#f0883a', hasLid: true, lights: ['white', 'blue'] }
