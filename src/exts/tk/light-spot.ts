import { LOCATE_MODE } from '@lathmere/framework'
import { hasRedDot, type Tk, type TkInfo } from './info'
import { lowLightCommand, tenths } from './motion'
import type { LowLightEntry, TkProcessSettings } from './process-settings'
import { inBackground, type TkSession } from './session'

/** Percent of a head whose table has no entry. */
const USUAL_POWER = 3

const lightEntry = (
  { lowLightPower }: TkProcessSettings,
  { power }: Pick<TkInfo, 'power'>,
): LowLightEntry | undefined => lowLightPower[String(power)]

/** Percent, as the user has left it; strong heads need little to be seen. */
export const lightPowerOf = (process: TkProcessSettings, info: Pick<TkInfo, 'power' | 'lightPower'>): number =>
  info.lightPower ?? lightEntry(process, info)?.value ?? USUAL_POWER

/** Converts a power as users set it (%) to the head's own scale. */
export const headPower = (process: TkProcessSettings, info: Pick<TkInfo, 'power'>, percent: number): number =>
  lightEntry(process, info)?.formula?.(percent) ?? percent

/** Without its key the machine can't shine, and takes no notice of what it is told about its light. */
const lacksKey = ({ info }: Tk): boolean => info.isUsbKeyLock === false

/** Switches the light spot on or off. Its power is in percent, as users set it. */
export async function setLight(session: TkSession, isOn: boolean, percent?: number): Promise<void> {
  const { machine, way, speech } = session
  const { process } = speech
  const { info } = machine
  const power = tenths(headPower(process, info, percent ?? lightPowerOf(process, info)))
  await way.say(way.commands.quitLight)
  session.mayBeLit ||= isOn
  await way.say(lowLightCommand(isOn, power))
  // One that was not switched off is told again when the machine is idle, or has its key back.
  session.mayBeLit = isOn || lacksKey(machine)
  machine.update({ isLowLight: isOn, light: isOn ? power : 0 })
}

/** Sets the light spot as the user has left it. */
export const restoreLight = (session: TkSession): Promise<void> => setLight(session, session.machine.info.isLowLight)

/** The light spot counts as off. */
export const noteLightOff = (machine: Tk): void => machine.update({ isLowLight: false, light: 0 })

/** Has the machine switch its light spot off; what the user sees of it stays. */
export function quenchLight(session: TkSession): Promise<unknown> {
  const { machine, way } = session
  session.mayBeLit ||= lacksKey(machine)
  return way.say(hasRedDot(machine.info) && !way.isSerial ? 'M9S0 N0' : lowLightCommand(false, 0))
}

/** Has a light switched off that may have stayed on: once, as some machines answer that they are idle. */
export function quenchLeftLight(session: TkSession): void {
  if (!session.mayBeLit || lacksKey(session.machine)) return
  session.mayBeLit = false
  inBackground(session, quenchLight(session))
}

/** What was set for frames by the other light doesn't suit this one. */
const notePointer = (machine: Tk, gMode: number): void =>
  machine.update({ gMode, frame: { ...machine.info.frame, power: undefined } })

/** Reads how the start of a job is found now. Answers whether somebody else has turned to the other light. */
export async function readPointer({ machine, way }: TkSession): Promise<boolean> {
  if (hasRedDot(machine.info)) return false
  const { gMode = machine.info.gMode, ...cross } = await way.readPointer()
  machine.update(cross)
  if (gMode === machine.info.gMode) return false
  noteLightOff(machine)
  notePointer(machine, gMode)
  return true
}

/** Changes how the start of a job is found on the material: by the cross or by the light spot. */
export async function locateBy(session: TkSession, gMode: number): Promise<void> {
  const { machine, way } = session
  if (gMode === LOCATE_MODE.LOW_LIGHT) await way.say('M97 S1')
  else {
    await way.say('M97 S0')
    if (hasRedDot(machine.info)) await quenchLight(session)
    else await setLight(session, false)
  }
  notePointer(machine, gMode)
}
