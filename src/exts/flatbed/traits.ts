/*
 * Holds the traits that flatbed models share, and makes a model's look from its label and accent.
 */
import type { MachineLook, Traits } from '@lathmere/framework'

export const FLATBED_TRAITS: Traits = {
  placing: 'camera',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'heartbeat',
  wifiSetup: 'quoted text',
}

export const flatbedLook = (label: string, accent: string): MachineLook => ({
  label,
  accent,
  hasLid: true,
  lights: ['yellow', 'white'],
})
