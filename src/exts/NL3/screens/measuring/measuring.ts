import { PROBE, PROCESSING_MODE as MODE } from '@lathmere/common'
import { measureWith, passChecks, tellMeasured, type About, type Run } from '@lathmere/framework'
import type { Nl3Form } from '../../catalogues'
import { MEASURE_CHECKS } from '../../checks'
import { probeOf } from '../../heads'
import type { Nl3, Nl3Info } from '../../info'
import { headOf } from '../../job/tasks'
import type { Tool } from '../../tool-look'

/** The modes in which nobody has told before the job how high its material lies. */
const MEASURED_MODES: readonly string[] = [MODE.INK_PRINT, MODE.FREE_COMBINATION]

/** The tool of a run that works at a distance from the material; there is one at most. */
export const toolToMeasure = (mode: string, { programs }: Run): Tool | undefined =>
  MEASURED_MODES.includes(mode) ? programs.find((tool) => ['LASER', 'PRINTER'].includes(headOf(tool))) : undefined

type Place = Record<'x' | 'y' | 'width' | 'height', number>

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / (values.length || 1)

/** The middle of the element that lies nearest to the middle of all. */
function placeToMeasure({ elements }: Tool) {
  const places = elements.flatMap(({ items }) =>
    items.map(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 })),
  )
  const middle = { x: mean(places.map(({ x }) => x)), y: mean(places.map(({ y }) => y)) }
  const away = ({ x, y }: typeof middle) => Math.hypot(x - middle.x, y - middle.y)
  return places.reduce((best, place) => (away(place) < away(best) ? place : best), places[0] ?? middle)
}

/** Has the machine measure what a test card is burnt on, and tells the user how it went. */
export async function measureForCard(machine: Nl3, { x, y, width, height }: Place): Promise<Nl3Form | undefined> {
  const focalLen = await tellMeasured(machine, async () => {
    await passChecks(machine, MEASURE_CHECKS)
    return machine.driver!.measureAt({ x: x + width / 2, y: y + height / 2 })
  })
  return focalLen === undefined ? undefined : { focalLen }
}

/** Values for the job from the distance between the fitted head and the material: later tools go by its height. */
export const foundAt = (focalLen: number, info: Nl3Info): Nl3Form => ({
  focalLen,
  measuredHeight: (probeOf(info) ?? PROBE.laser).reach - focalLen,
})

/** Has the machine measure where a tool works, in millimetres. */
export async function measureFor(machine: Nl3, tool: Tool, about: About): Promise<number> {
  await passChecks(machine, MEASURE_CHECKS, about)
  return measureWith(machine, () => machine.driver!.measureAt(placeToMeasure(tool)))
}
