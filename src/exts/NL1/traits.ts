/*
 * Starts from the traits that flatbeds share; the values set after them win.
 */
import type { Traits } from '@lathmere/framework'
import { FLATBED_TRAITS } from '../flatbed/traits'

export const TRAITS: Traits = {
  ...FLATBED_TRAITS,
  placing: 'frame',
  headIsIdentity: true,
  newcomer: { isUnplugged: true, hasFactoryPassword: true },
}
