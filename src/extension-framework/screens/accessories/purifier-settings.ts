/*
 * Builds the rows of a linked purifier: what it is, its gear, how long it goes on after a job, and
 * its filters. The filter rows are in the list even while folded, merely hidden, and the state of
 * the fold belongs to the caller. A change of gear is sent, then merged into the record, then
 * tracked, and each step needs the one before it.
 */
import { isPad, type SettingItem } from '@/kit'
import { warnOfFilters } from '../../accessories/purifier-reports'
import { AUTOMATIC_GEAR, FILTERS, isWorn, type Purifier } from '../../accessories/records'
import type { Machine } from '../../machine/machine'
import { aboutRows, durationRow, GEARS, setAccessory, translateGears } from './common-settings'

/**
 * Automatic control is one more gear here, where the fan has a flag for it. The row for the time
 * after a job is therefore shown only at this value.
 */
const PURIFIER_GEARS = [...GEARS, { label: 'device.plugin.autoControl', value: AUTOMATIC_GEAR }]

/** Whether the filters are shown one by one. */
export interface Fold {
  readonly isOpen: boolean
  toggle(): void
}

export function purifierSettings(
  machine: Machine,
  { gear = 0, lives = [], ...rest }: Purifier,
  fold: Fold,
): SettingItem[] {
  const { app } = machine
  async function changeGear(next: number) {
    // The driver is looked up on sending, after the checks, not when the rows are built.
    const send = () => machine.driver!.accessories!.setPurifierGear(next)
    if (await setAccessory(machine, 'purifier', { gear: next }, send)) app.track('engraveNumber', { x: next })
  }
  const guide = app.site('/pages/accessories/purifier-levels')
  // Lives and filters are matched by position, so both must keep the same order. A life that is
  // missing or negative is shown as 0 further down.
  const worn = FILTERS.filter((_, index) => isWorn(lives[index]))
  function warn() {
    app.track('hover', { name: 'cartridgeLife' })
    void warnOfFilters(machine, worn)
  }
  return [
    ...aboutRows(machine, rest),
    {
      id: 'purifierGear',
      type: isPad() ? 'gearSlider' : 'picker',
      label: 'device.plugin.purifierMode',
      value: gear,
      tips: {
        content: {
          text: 'device.plugin.increaseMode',
          button: guide ? { label: 'device.common.learn_more', href: guide } : undefined,
        },
      },
      attrs: { options: translateGears(PURIFIER_GEARS), onUpdateValue: changeGear },
    },
    {
      ...durationRow(machine, {
        id: 'purifierSmokeExhaustTime',
        label: 'device.plugin.purificationDuration',
        initial: 30,
        tip: 'device.plugin.purifierSmokeDuration',
        countedAs: 'durationPurification',
      }),
      hidden: gear !== AUTOMATIC_GEAR,
    },
    {
      id: 'cartridgeLife',
      type: 'text',
      label: 'device.plugin.filterLife',
      arrow: fold.isOpen ? 'up' : 'down',
      onClick: fold.toggle,
      labelSuffix: worn.length ? { iconName: 'warning', iconClick: warn } : undefined,
    },
    ...FILTERS.map((label, index): SettingItem => ({
      id: label,
      type: 'cartridgeLife',
      label,
      value: Math.max(0, lives[index] ?? 0),
      className: 'accessory-filter',
      hidden: !fold.isOpen,
    })),
  ]
}
