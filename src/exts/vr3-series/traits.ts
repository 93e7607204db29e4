import type { MachineLook, Traits } from '@lathmere/framework'

export const VR3_TRAITS: Traits = {
  placing: 'live frame',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'heartbeat',
  wifiSetup: 'text',
  newcomer: { hasScreen: true },
}

export const vr3Look = (label: string): MachineLook => ({
  label,
  accent: '#3a8f6a',
  hasLid: true,
  lights: ['purple', 'purple'],
})
