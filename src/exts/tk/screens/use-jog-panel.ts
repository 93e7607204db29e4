import { sleep } from '@lathmere/common'
import { changeSetting, isWorking, LOCATE_MODE, type Job, type Page } from '@lathmere/framework'
import { computed, reactive, watch } from 'vue'
import { isFromOrigin, pageOf, type Tk } from '../info'
import { sentStartPointId } from '../job-params'

interface JogPanelProps {
  machine: Tk
  /** A job that was sent before, and lies where it was. */
  repeatedJob?: Job
}

/** Percent, until the machine's head is known. */
const USUAL_LIGHT = 3

/** Milliseconds in which the head comes to rest, before it takes the next order. */
const SETTLING_MS = 500

/** Moves the head and its light by hand while a job is prepared. */
export function useJogPanel(props: JogPanelProps) {
  const { machine } = props
  const values = reactive({ distance: 20, moveSpeed: 50, lightPower: USUAL_LIGHT, isMoving: false })
  // Another head may be connected while the panel is open.
  watch(
    () => machine.info.lightPower ?? USUAL_LIGHT,
    (power) => {
      values.lightPower = power
    },
    { immediate: true },
  )

  const page = computed((): Page => props.repeatedJob ?? pageOf(machine))
  const canMove = computed(
    () => !!machine.driver && !isWorking(machine) && !values.isMoving && !isFromOrigin(page.value.form),
  )
  const isLightSpot = computed(() => machine.info.gMode === LOCATE_MODE.LOW_LIGHT)
  const canSwitchLight = computed(() => isLightSpot.value && !values.isMoving && !props.repeatedJob)
  const startPointId = computed(
    () => (props.repeatedJob && sentStartPointId(props.repeatedJob)) ?? machine.info.startPointId,
  )
  const isLightOn = computed(() => isLightSpot.value && machine.info.isLowLight)

  async function move(direction: string): Promise<void> {
    if (!canMove.value) return
    // Busy from the tap on: the question whether the machine is free takes its time too.
    values.isMoving = true
    const { distance, moveSpeed } = values
    await changeSetting(machine, 'movingLaserHead', async () => {
      await machine.driver!.move({ direction, distance, moveSpeed, page: page.value })
      await sleep(SETTLING_MS)
    })
    values.isMoving = false
  }

  function setLight(isLowLight: boolean): void {
    const { lightPower } = values
    machine.update({ isLowLight, lightPower })
    machine.driver!.setLight(isLowLight).catch((error) => machine.app.log.error('the light was not set', error))
  }

  const switchLight = () => changeSetting(machine, 'switchLowLight', () => setLight(!machine.info.isLowLight))

  async function changeLightPower(power: number): Promise<void> {
    const before = values.lightPower
    values.lightPower = power || before
    if (!(await changeSetting(machine, 'updateLightPower', () => setLight(machine.info.isLowLight))))
      values.lightPower = before
  }

  return { values, canMove, startPointId, canSwitchLight, isLightOn, move, switchLight, changeLightPower }
}
