/*
 * Joins the rows of the linked accessories into one flat list, in which `group` carries the
 * accessory's kind and so keeps the cards apart.
 */
import type { SettingItem } from '@/kit'
import { linkedAccessories } from '../../accessories/records'
import type { Machine } from '../../machine/machine'
import { fanSettings } from './fan-settings'
import { purifierSettings, type Fold } from './purifier-settings'

/** The accessories that are linked to a machine, a card for each. */
export const accessorySettings = (machine: Machine, fold: Fold): SettingItem[] =>
  linkedAccessories(machine.info).flatMap((accessory) => {
    // The fold concerns the purifier alone.
    const items =
      accessory.kind === 'fan' ? fanSettings(machine, accessory) : purifierSettings(machine, accessory, fold)
    return items.map((item) => ({ ...item, group: accessory.kind }))
  })
