import type { MachineLook, Traits } from '@lathmere/framework'

/** `silentUntil`: last firmware that says nothing by itself. */
export const tkTraits = (silentUntil: string): Traits => ({
  placing: 'frame',
  headIsIdentity: true,
  signOfLife: 'ping',
  wifiSetup: 'text',
  silentUntil,
})

export const tkLook = (label: string, accent: string): MachineLook => ({ label, accent, lights: ['white', 'green'] })
