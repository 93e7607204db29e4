import { sleep } from '@lathmere/common'
import { changeSetting, isWorking, LOCATE_MODE } from '@lathmere/framework'
import { computed, reactive } from 'vue'
import { isFromOrigin, pageOf, type Tk } from '../info'

interface JogPanelProps {
  machine: Tk
  isRepeatProcess?: boolean
}

/** Milliseconds in which the head comes to rest, before it takes the next order. */
const SETTLING = 500

/** Moves the head and its light by hand while a job is prepared. */
export function useJogPanel(props: JogPanelProps) {
  const { machine } = props
  const { info } = machine
  const values = reactive({ distance: 20, moveSpeed: 50, lightPower: info.lightPower ?? 3, isMoving: false })

  const canMove = computed(
    () => !!machine.driver && !isWorking(machine) && !values.isMoving && !isFromOrigin(pageOf(machine).form),
  )
  const isLightSpot = computed(() => machine.info.gMode === LOCATE_MODE.LOW_LIGHT)
  const canSwitchLight = computed(() => isLightSpot.value && !values.isMoving && !props.isRepeatProcess)
  const isLightOn = computed(() => isLightSpot.value && machine.info.isLowLight)

  async function move(direction: string): Promise<void> {
    if (!canMove.value) return
    // Busy from the tap on: the question whether the machine is free takes its time too.
    values.isMoving = true
    const { distance, moveSpeed } = values
    await changeSetting(machine, 'movingLaserHead', async () => {
      await machine.driver!.move({ direction, distance, moveSpeed })
      await sleep(SETTLING)
    })
    values.isMoving = false
  }

  function setLight(isLowLight: boolean): void {
    const { lightPower } = values
    machine.update({ isLowLight, lightPower })
    machine.driver!.setLight(isLowLight).catch((error) => machine.host.log.error('the light was not set', error))
  }

  const switchLight = () => changeSetting(machine, 'switchLowLight', () => setLight(!machine.info.isLowLight))

  async function changeLightPower(power: number): Promise<void> {
    const before = values.lightPower
    values.lightPower = power || before
    if (!(await changeSetting(machine, 'updateLightPower', () => setLight(machine.info.isLowLight))))
      values.lightPower = before
  }

  return { values, canMove, canSwitchLight, isLightOn, move, switchLight, changeLightPower }
}
