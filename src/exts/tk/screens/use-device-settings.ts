/*
 * Changes settings on the machine and keeps the offset sliders in step with it. Each change runs
 * inside changeSetting, and machine.info gets a new offset or safety value only after the driver
 * has accepted the command, so a refused change leaves the old value. Offsets are shown at once
 * but sent late, and the timer decides whether the user's value or the machine's is shown. It must
 * be called in an effect scope; when that ends, an offset still waiting is not sent.
 */
import { EventNames, toFixedNumber } from '@lathmere/common'
import { changeSetting, LOCATE_MODE } from '@lathmere/framework'
import { computed, onScopeDispose, reactive, watch } from 'vue'
import { hasRedDot as isRedDot, type Tk } from '../info'

/** Milliseconds without a change until the offsets are sent: a burst of changes is one command. */
const OFFSET_DELAY = 500

type SafetySetting = 'flameAlarmSensitivity' | 'moveStop' | 'limitSwitch'
/**
 * The command and the tracking event of each safety setting. The key is also the field that is
 * updated in machine.info.
 */
const SAFETY: Record<
  SafetySetting,
  { command: string; track(value: number, extId: string): [string, Record<string, unknown>] }
> = {
  flameAlarmSensitivity: {
    command: 'M309',
    track: (level, extId) => [
      EventNames.changeFlameAlarm,
      { extId, flameAlarm: { 1: 'hight', 2: 'low', 3: 'not_show' }[level] },
    ],
  },
  moveStop: { command: 'M318', track: (moveStop) => [EventNames.setMoveStop, { moveStop }] },
  limitSwitch: { command: 'M319', track: (limitSwitch) => [EventNames.setLimitSwitch, { limitSwitch }] },
}

/** Settings of the machine itself. */
export function useDeviceSettings(machine: Tk) {
  const { app, model } = machine
  const offset = reactive({ x: 0, y: 0 })
  /** The timer that runs until the machine has taken over the last change. */
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  /** Shows the offset that the machine has, unless the user has gone further meanwhile. */
  function showOffset(): void {
    const { redCrossOffsetX: x, redCrossOffsetY: y } = machine.info
    // A set timer means that the user's value is still waiting or being sent, and a report of the
    // machine must not move the slider back under the finger.
    if (!timer) {
      offset.x = x
      offset.y = y
    }
  }
  watch([() => machine.info.redCrossOffsetX, () => machine.info.redCrossOffsetY], showOffset, { immediate: true })
  const hasRedDot = computed(() => isRedDot(machine.info))

  async function changeLocateMode(gMode: number): Promise<void> {
    await changeSetting(machine, 'gMode', async () => {
      await machine.driver!.locateBy(gMode)
      const positionMode = gMode === LOCATE_MODE.LOW_LIGHT ? 'laser_spot' : 'red_cross'
      app.track(EventNames.changePositionMode, { positionMode })
    })
  }

  function changeOffset(axis: 'x' | 'y', value: number): void {
    offset[axis] = toFixedNumber(value, 1)
    clearTimeout(timer)
    // The handle is kept to recognise this change later. Firing does not clear timer, so it also
    // protects the slider while the command runs.
    const last = setTimeout(async () => {
      // Both axes are read when the timer fires, since M98 carries both: x to 1.5 and then y to -2
      // gives one "X1.5 Y-2".
      const { x, y } = offset
      await changeSetting(machine, 'redCrossOffset', async () => {
        await machine.driver!.set('M98', `X${x} Y${y}`)
        machine.update({ redCrossOffsetX: x, redCrossOffsetY: y })
      })
      // A newer change came while this one was being sent. Its own timer will finish the work;
      // clearing it here would let the older value jump back.
      if (timer !== last) return
      timer = undefined
      // After success this shows what was sent. After a refusal machine.info is unchanged, so the
      // slider returns to the old offset.
      showOffset()
    }, OFFSET_DELAY)
    timer = last
  }

  async function changeSafety(setting: SafetySetting, value: number): Promise<void> {
    const { command, track } = SAFETY[setting]
    await changeSetting(machine, setting, async () => {
      await machine.driver!.set(command, `N${value}`)
      machine.update({ [setting]: value })
      app.track(...track(value, model.id))
    })
  }

  return { offset, hasRedDot, changeLocateMode, changeOffset, changeSafety }
}
