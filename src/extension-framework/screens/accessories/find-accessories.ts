/*
 * Mounts the search for accessories as a dialog for one machine.
 */
import { mountDialog } from '@/kit'
import type { Machine } from '../../machine/machine'
import AccessoryFinder from './AccessoryFinder.vue'

export const findAccessories = (machine: Machine) => mountDialog(AccessoryFinder, { machine })
