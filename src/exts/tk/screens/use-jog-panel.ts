import { sleep } from '@lathmere/common'
import { computed, reactive } from 'vue'
import { LOCATE_MODE } from '../constants'
import type { TkExt } from '../ext'
import { whenIdle } from './when-idle'

export interface JogPanelProps {
  ext: TkExt
  /** What the application shows of the machine. */
  info: Record<string, any>
  /** The machine is away, or works. */
  disConnect?: boolean
  isRepeatProcess?: boolean
}

/** The head comes to rest before it takes the next order. */
const SETTLING = 500

/** Moves the head and its light by hand while a job is prepared. */
export function useJogPanel(props: JogPanelProps, onMoving: (isMoving: boolean) => void) {
  const { ext } = props
  const values = reactive({ ...ext.settingParams, isMoving: false })

  const canMove = computed(() => !props.disConnect && !values.isMoving && !ext.isAbsoluteLocation)
  const canSwitchLight = computed(
    () => props.info.gMode === LOCATE_MODE.LOW_LIGHT && !values.isMoving && !props.isRepeatProcess,
  )
  const isLightOn = computed(() => props.info.gMode === LOCATE_MODE.LOW_LIGHT && !!props.info.isLowLight)

  async function move(direction: string): Promise<void> {
    if (!canMove.value) return
    // Busy from the tap on: the question whether the machine is free takes its time too.
    values.isMoving = true
    onMoving(true)
    const { distance, moveSpeed, lightPower } = values
    await whenIdle(ext, 'movingLaserHead', async () => {
      await ext.movingLaserHead({ direction, distance, moveSpeed, lightPower })
      await sleep(SETTLING)
    })
    values.isMoving = false
    onMoving(false)
  }

  function setLight(isLowLight: boolean): void {
    const { lightPower } = values
    ext.updateDeviceInfo({ isLowLight })
    ext.settingParams.lightPower = lightPower
    ext.inBackground(ext.setLowLight({ isLowLight, lightPower }))
  }

  const switchLight = () => whenIdle(ext, 'switchLowLight', () => setLight(!props.info.isLowLight))

  async function changeLightPower(power: number): Promise<void> {
    values.lightPower = power || ext.settingParams.lightPower
    const isSet = await whenIdle(ext, 'updateLightPower', () => setLight(!!props.info.isLowLight))
    if (!isSet) values.lightPower = ext.settingParams.lightPower
  }

  return { values, canMove, canSwitchLight, isLightOn, move, switchLight, changeLightPower }
}
