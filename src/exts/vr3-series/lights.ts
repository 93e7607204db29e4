import type { Vr3Session } from './session'

/** The machine's scale of its light begins at 20; users see a percentage. */
const brightnessOf = (percent: number): number => (percent ? Math.round(((percent - 1) * 235) / 99 + 20) : 0)
export const percentOf = (brightness = 0): number => (brightness ? Math.round(((brightness - 20) * 99) / 235 + 1) : 0)

const shineOnBed = ({ calls }: Vr3Session, value: number) =>
  calls.setLight({ data: { type: 'fill_light', param: { action: 'set_bri', idx: 0, value } } })

/** Sets the light over the bed, and has the machine keep it. */
export async function setFillLight(session: Vr3Session, percent: number): Promise<void> {
  const fillLightBrightness = brightnessOf(percent)
  await session.calls.setConfigs({ data: { kv: { fillLightBrightness } } })
  await shineOnBed(session, fillLightBrightness)
  session.machine.update({ fillLightBrightness })
}

/** Darkens the bed for a photo of the infrared spot, which is seen in the dark only, or lights it again. */
export async function prepareForSpot(session: Vr3Session, isSpot: boolean): Promise<void> {
  const { machine, calls } = session
  const changes = [
    calls.setExposure({ data: { value: isSpot ? 10 : 0 } }),
    shineOnBed(session, isSpot ? 0 : (machine.info.fillLightBrightness ?? 0)),
    calls.setLight({ data: { type: 'ir_led', param: { action: isSpot ? 'off' : 'on', index: 0 } } }),
  ]
  const noteRefusal = (error: unknown) => machine.app.log.warn('a light was not set', error)
  await Promise.all(changes.map((change) => change.catch(noteRefusal)))
}
