/*
 * Extends the plain ZZ1 model with a mode for curved surfaces and the steps to measure one. The
 * `surface` steps talk to two routes, one that reads the head's place and one that moves it, and
 * both reply with x, y and z. Every move goes through `driveTo`, so its result is the place after
 * the move.
 */
import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  connected,
  fieldsOf,
  laserTypes,
  markedArea,
  modeOption,
  movedForm,
  showMarks,
  type CallTable,
  type Machine,
  type Model,
} from '@lathmere/framework'
import { deviceConfig as plainConfig, model as plain } from './model'

/** The made-up machine as one that measures surfaces. */

const read = (reply: unknown) => fieldsOf(reply) as unknown as { x: number; y: number; z: number }
const CALLS = { head: { url: '/head', read }, drive: { url: '/drive', read } } satisfies CallTable

/**
 * Looks up the link at each use; the machine must be connected, or `link` is missing and this
 * throws.
 */
const callsOf = ({ link }: Machine) => link!.calls(CALLS)
const driveTo = (machine: Machine, x: number, y: number) => callsOf(machine).drive({ params: { x, y } })
/**
 * Unit steps as x and y; y grows towards the bottom, so up is -1.
 */
const STEPS: Record<string, [number, number]> = {
  [DIRECTION.TOP]: [0, -1],
  [DIRECTION.BOTTOM]: [0, 1],
  [DIRECTION.LEFT]: [-1, 0],
  [DIRECTION.RIGHT]: [1, 0],
}

export const model: Model = {
  ...plain,
  modes: [...plain.modes, modeOption(MODE.CURVE_PROCESS, 'device.mode.curve_process', 'beta')],
  types: laserTypes({ engraving: [MODE.LASER_PLANE, MODE.CURVE_PROCESS], cutting: [MODE.LASER_PLANE] }),
  forms: { ...plain.forms, [MODE.CURVE_PROCESS]: movedForm() },
  speeds: { ...plain.speeds, [MODE.CURVE_PROCESS]: plain.speeds[MODE.LASER_PLANE] },
  marks: (info, page) => markedArea(info, page, plain.bed),
  on: { pageChanged: (machine, page) => showMarks(machine, page) },
  job: { ...plain.job, params: () => ({ z_base: 25, z_max: 21 }) },
  surface: {
    checks: [connected],
    limits: () => ({ most: { columns: 20, rows: 20 } }),
    // Adds the step to the place that the machine reports, not to a remembered one. From x 190, 20
    // to the right drives to 210 and returns true, since that is beyond 200; the move is made
    // either way.
    async jog(machine, direction, distance) {
      const { x, y } = await callsOf(machine).head()
      const [stepX, stepY] = STEPS[direction]
      const toX = x + stepX * distance
      const toY = y + stepY * distance
      await driveTo(machine, toX, toY)
      return toX > 200 || toY > 200
    },
    driveHome: (machine) => driveTo(machine, 0, 0),
    // One reading serves as both the head's position and the measured point.
    async probeCorner(machine) {
      const place = await callsOf(machine).head()
      return { head: place, place }
    },
    begin: async () => undefined,
    // The reply to the move already holds the height, so no second request is needed.
    probe: (machine, { x, y }) => driveTo(machine, x, y),
    end: (machine) => driveTo(machine, 0, 0),
  },
}

export const deviceConfig = plainConfig
