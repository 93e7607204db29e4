/*
 * Fixed data about the machine, which the model hands to the framework.
 */
import type { MachineLook, Traits } from '@lathmere/framework'

export const traits: Traits = {
  placing: 'frame',
  headIsIdentity: true,
  silentUntil: '',
  signOfLife: 'ping',
  wifiSetup: '/net/setWifi',
}

/**
 * The model's pictures are made from this.
 */
export const look: MachineLook = { label: 'BZ1', accent: '#a55bff', lights: ['purple', 'purple'] }
