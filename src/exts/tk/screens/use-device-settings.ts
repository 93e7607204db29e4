import { EventNames, toFixedNumber } from '@lathmere/common'
import { computed, onScopeDispose, reactive, watch } from 'vue'
import { LOCATE_MODE, RED_DOT_HEAD } from '../constants'
import type { TkExt } from '../ext'
import { whenIdle } from './when-idle'

export interface DeviceSettingsProps {
  ext: TkExt
  info: Record<string, any>
  /** Asks before a machine with its own network is renamed, which ends the connection. */
  modifyDeviceName?: (answer: (isConfirmed: boolean) => void) => unknown
  closeConnect?: () => unknown
}

const LONGEST_NAME = 15
const OWN_NETWORK = 2
/** A burst of changes is one command. */
const OFFSET_DELAY = 500

/** Names that the machine can keep: short, and without the characters that take two places. */
export const cleanName = (text: string): string => text.replace(/[\ud800-\udfff]/g, '').slice(0, LONGEST_NAME)

type SafetySetting = 'flameAlarmSensitivity' | 'moveStop' | 'limitSwitch'
const SAFETY: Record<
  SafetySetting,
  { api: string; code: string; track(value: number, extId: string): [string, Record<string, unknown>] }
> = {
  flameAlarmSensitivity: {
    api: 'setFlameAlarmSensitivity',
    code: 'M309',
    track: (level, extId) => [
      EventNames.changeFlameAlarm,
      { extId, flameAlarm: { 1: 'hight', 2: 'low', 3: 'not_show' }[level] },
    ],
  },
  moveStop: { api: 'setMoveStop', code: 'M318', track: (moveStop) => [EventNames.setMoveStop, { moveStop }] },
  limitSwitch: {
    api: 'setLimitSwitch',
    code: 'M319',
    track: (limitSwitch) => [EventNames.setLimitSwitch, { limitSwitch }],
  },
}

/** What the user changes on the machine itself. */
export function useDeviceSettings(props: DeviceSettingsProps) {
  const { ext } = props
  const offset = reactive({ x: 0, y: 0 })
  /** Until the machine has taken over the last change. */
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  /** What the machine has, unless the user has gone further meanwhile. */
  function showOffset(): void {
    const { redCrossOffsetX: x = 0, redCrossOffsetY: y = 0 } = props.info
    if (!timer) Object.assign(offset, { x, y })
  }
  watch([() => props.info.redCrossOffsetX, () => props.info.redCrossOffsetY], showOffset, { immediate: true })
  const hasRedDot = computed(() => Number(props.info.power) === RED_DOT_HEAD)

  /** Only what the machine has taken over is shown. */
  async function change(label: string, send: () => Promise<unknown>): Promise<boolean> {
    const run = async () => {
      try {
        await send()
      } catch (error) {
        ext.message.error('device.process.request_status_fail')
        throw error
      }
    }
    return whenIdle(ext, label, run)
  }

  async function rename(text: string): Promise<void> {
    const next = cleanName(text).trim()
    if (!next) return ext.message.info('device.setting.name_is_empty')
    if (next === props.info.name) return
    const isOnOwnNetwork = props.info.hotspotMode === OWN_NETWORK && !!props.modifyDeviceName
    if (isOnOwnNetwork && !(await new Promise<boolean>((resolve) => props.modifyDeviceName!(resolve)))) return
    const isDone = await change('setDeviceName', async () => {
      await ext.apis!.setDeviceName(ext.isWifiConnect ? { params: { name: next } } : JSON.stringify(next))
      // On the cable it was sent in quotes.
      ext.updateUsedDevice({ name: next })
    })
    if (isDone && isOnOwnNetwork) props.closeConnect?.()
  }

  async function changeLocateMode(gMode: number): Promise<void> {
    await change('gMode', async () => {
      if (gMode === LOCATE_MODE.LOW_LIGHT) await ext.apis!.toLowLightMode()
      else {
        await ext.apis!.toRedCrossMode()
        if (hasRedDot.value) await ext.laserOff()
        else await ext.setLowLight({ isLowLight: false, lightPower: ext.settingParams.lightPower })
      }
      ext.updateDeviceInfo({ gMode })
      const positionMode = gMode === LOCATE_MODE.LOW_LIGHT ? 'laser_spot' : 'red_cross'
      ext.appContext.sensorsTrack(EventNames.changePositionMode, { positionMode })
    })
  }

  function changeOffset(axis: 'x' | 'y', value: number): void {
    offset[axis] = toFixedNumber(value, 1)
    clearTimeout(timer)
    const last = (timer = setTimeout(async () => {
      const { x, y } = offset
      await change('redCrossOffset', async () => {
        await ext.apis!.setRedCrossOffset(ext.convertParams(`X${x} Y${y}`, 'M98'))
        ext.updateDeviceInfo({ redCrossOffsetX: x, redCrossOffsetY: y })
      })
      if (timer !== last) return
      timer = undefined
      showOffset()
    }, OFFSET_DELAY))
  }

  async function changeSafety(setting: SafetySetting, value: number): Promise<void> {
    const { api, code, track } = SAFETY[setting]
    await change(setting, async () => {
      await ext.apis![api](ext.convertParams(`N${value}`, code))
      ext.updateDeviceInfo({ [setting]: value })
      ext.appContext.sensorsTrack(...track(value, ext.id))
    })
  }

  return { offset, hasRedDot, rename, changeLocateMode, changeOffset, changeSafety }
}
