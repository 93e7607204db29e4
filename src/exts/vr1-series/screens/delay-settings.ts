import { buttonRow, changeSetting, groupRow, type SettingEntry } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { onScopeDispose, ref } from 'vue'
import type { DELAYS, LightSource } from '../../vr/light'
import type { Vr1 } from '../info'

const IS_SHOWN = 'MOTION_DELAY_TIME_SET_VISIBLE'
const JUMP_SPEED = 'laserOffJumpSpeed'
const LIGHTS: readonly LightSource[] = ['blue', 'red']
const LIGHT_OPTIONS: { value: LightSource; label: string }[] = [
  { value: 'blue', label: 'device.common.blue_light' },
  { value: 'red', label: 'device.common.red_light' },
]

/** Labels of the delays that each light source has of its own. */
const LABELS: Readonly<Record<Exclude<(typeof DELAYS)[number], typeof JUMP_SPEED>, string>> = {
  openLaserDelay: 'device.setting.open_light_delay_time',
  closeLocationDelay: 'device.setting.close_light_local_delay_time',
  closeLaserDelay: 'device.setting.close_light_delay_time',
  cornerDelay: 'device.setting.corner_delay_time',
  jumpLocationDelay: 'device.setting.jump_local_delay_time',
  jumpDistanceDelay: 'device.setting.jump_length_delay_time',
  dotLocationFinish: 'device.setting.dot_location_finish',
}

/** Step in which delays are shown; the machine counts these steps. */
const STEP = 10
export const toSteps = (shown: number): number => Math.ceil(shown / STEP) || 0

/**
 * Whether the delays are shown. They are for service people: once these have pressed Ctrl or Command, Shift and M here,
 * they stay.
 */
function useServiceKeys({ app }: Vr1) {
  const isShown = ref(localStorage.getItem(IS_SHOWN) === 'true')
  function onKeydown({ ctrlKey, metaKey, shiftKey, code }: KeyboardEvent): void {
    if (!(ctrlKey || metaKey) || !shiftKey || code !== 'KeyM') return
    app.log.info('the delays are shown')
    localStorage.setItem(IS_SHOWN, 'true')
    isShown.value = true
  }
  window.addEventListener('keydown', onKeydown)
  onScopeDispose(() => window.removeEventListener('keydown', onKeydown))
  return isShown
}

/** Settings of the delays for which mirrors and beam wait for each other. */
export function delaySettings(machine: Vr1): () => SettingEntry {
  const isShown = useServiceKeys(machine)
  const light = ref<LightSource>('blue')

  const set = (key: string, value: number, lights: readonly LightSource[]) =>
    changeSetting(machine, key, async () => {
      for (const type of lights) await machine.driver!.setDelays(type, { [key]: value })
    })

  const stored = (id: string) => machine.info.delays[light.value][id] ?? 0
  const speed = (): SettingItem => ({
    id: 'closeLaserSpeed',
    type: 'number',
    label: 'device.setting.close_laser_speed',
    value: stored(JUMP_SPEED),
    group: 'speed',
    attrs: {
      min: 0,
      step: STEP,
      onUpdateValue: (value: number) => set(JUMP_SPEED, toSteps(value) * STEP, LIGHTS),
    },
  })
  const delay = ([id, label]: [id: string, label: string]): SettingItem => ({
    id,
    type: 'number',
    label,
    value: stored(id) * STEP,
    group: 'delays',
    attrs: {
      min: -10_000,
      max: 10_000,
      step: STEP,
      onUpdateValue: (value: number) => set(id, toSteps(value), [light.value]),
    },
  })
  const source = (): SettingItem => ({
    ...groupRow('motionDelay', 'device.common.laser_light_mode', [
      {
        id: 'lightType',
        type: 'radioGroup',
        value: light.value,
        attrs: {
          options: LIGHT_OPTIONS,
          onUpdateValue: (value: LightSource) => {
            light.value = value
          },
        },
      },
      buttonRow('resetBtn', 'device.common.reset', {
        onClick: () => changeSetting(machine, 'resetDelays', () => machine.driver!.setDelays(light.value)),
      }),
    ]),
    group: 'delays',
  })

  return () => ({
    id: 'delays',
    label: 'device.setting.delay_time_setting',
    hidden: !isShown.value,
    formData: [speed(), source(), ...Object.entries(LABELS).map(delay)],
  })
}
