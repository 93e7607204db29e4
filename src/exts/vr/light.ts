import { toFixedNumber } from '@lathmere/common'
import type { FrameSettings } from '@lathmere/framework'
import type { Vr, VrInfo } from './info'

export type LightSource = 'blue' | 'red'

/** Names of the delays for which mirrors and beam wait for each other, as the machine has them. */
export const DELAYS = [
  'openLaserDelay',
  'closeLocationDelay',
  'closeLaserDelay',
  'cornerDelay',
  'jumpLocationDelay',
  'jumpDistanceDelay',
  'dotLocationFinish',
  'laserOffJumpSpeed',
] as const
export type DelayTables = Readonly<Record<LightSource, Readonly<Record<string, number>>>>

/** Asks for both tables. */
export const ALL_DELAYS = (['red', 'blue'] as const).map((type) => ({ type, params: DELAYS }))

export function readDelays(answer: unknown): DelayTables {
  const rows: any[] = Array.isArray(answer) ? answer : []
  const of = (light: LightSource) => ({ ...rows.find((row) => row?.type === light)?.para })
  return { red: of('red'), blue: of('blue') }
}

interface DelayCalls {
  delays(): Promise<DelayTables>
  setDelays(request: { data: object }): Promise<unknown>
}

/** A machine that does not tell its delays works all the same. */
export const askDelays = ({ app, info }: Vr<any, any>, calls: DelayCalls): Promise<DelayTables> =>
  calls.delays().catch((error) => {
    app.log.error('the delays are not known', error)
    return info.delays
  })

/** Changes the delays; without values the machine returns to those that it was made with. Answers what it has then. */
export async function changeDelays(
  machine: Vr<any, any>,
  calls: DelayCalls,
  type: LightSource,
  params?: DelayTables[LightSource],
): Promise<DelayTables> {
  const data = params ? { action: 'infoSet', data: [{ type, params }] } : { action: 'reset', data: [{ type }] }
  await calls.setDelays({ data })
  const delays = await calls.delays()
  machine.update({ delays })
  return delays
}

const JUMP_SPEED = 3000

/** The speed from one line to the next, in mm/min. */
export const jumpFeed = ({ delays }: Pick<VrInfo, 'delays'>): number =>
  (delays.blue.laserOffJumpSpeed || JUMP_SPEED) * 60

/** Below a few percent the blue beam is not seen. */
export const framingPower = (settings: FrameSettings): FrameSettings => ({
  ...settings,
  power: toFixedNumber(settings.power * 0.6 + 4, 3),
})

/** Fails when the machine does not take it over: nobody may believe then that it watches. */
export async function openFlameAlarm(machine: Vr<any, any>, more: object = {}): Promise<void> {
  const values = { flameAlarm: true, ...more }
  await machine.driver!.configure(values, 'flameAlarm')
  machine.update(values)
  machine.app.showToast('app_v2_2.fire_detection_enabled', 'success')
}
