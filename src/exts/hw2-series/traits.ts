/*
 * Hands the framework fixed traits and builds a look in which only the accent varies: 'HW3' has
 * its own.
 */
import type { MachineLook, Traits } from '@lathmere/framework'

export const HW2_TRAITS: Traits = {
  placing: 'camera',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'heartbeat',
  wifiSetup: '/net/set_wifi',
}

export const hw2Look = (label: string): MachineLook => ({
  label,
  accent: label === 'HW3' ? '#c9932e' : '#4b74c9',
  hasLid: true,
  lights: ['yellow', 'white'],
})
