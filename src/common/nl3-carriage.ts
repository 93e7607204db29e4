/**
 * The carriage of the NL3, as the application and the simulated machine both know it. It holds an active head, which
 * the machine powers or turns, and beside it a passive one, which is only lowered and dragged.
 */

/** The codes by which the machine tells its heads. */
export const HEAD_CODE = {
  NO_ACTIVE: 0,
  /** Three builds of each laser, by watts. */
  LASER: { 5: [1, 11, 14], 10: [2, 12, 15], 20: [3, 13, 16] },
  PRINTER: 31,
  /** Its tool is asked for with another question, which answers one of the next three. */
  ROTATING: 21,
  CUT: 22,
  PRESS: 23,
  DISC: 24,
  NO_PASSIVE: 41,
  KNIFE: 42,
  PEN: 43,
} as const

/** Names of the tools in the description of a job's programs. */
export const TOOL_TYPE = {
  PRINTER: 'Printer',
  BRUSH: 'Brush',
  BRUSH_CUSTOM: 'Brush_Custom',
  KNIFE_DRIVING: 'Knife_Driving',
  KNIFE_DRIVED: 'Knife_Drived',
  LASER: 'Laser',
  FRAME: 'Frame',
} as const
export type ToolType = (typeof TOOL_TYPE)[keyof typeof TOOL_TYPE]

/**
 * In millimetres, from each tool to the red cross, which stands over the place that the axes tell: with the axes at X
 * 11 the laser burns at 40.
 */
export const HEAD_OFFSETS = {
  laser_to_redCross: { x: -29, y: 0 },
  printer_to_redCross: { x: -36, y: 7 },
  active_cut_to_redCross: { x: -29, y: 0 },
  passive_to_redCross: { x: 20, y: 0 },
  /** The way from the probe that finds the material's surface. */
  touch_to_redCross: { x: -29, y: -24 },
} as const

/** Place of the axes at which the ink head sinks into its cap, so that its nozzles don't dry (mm). */
export const INK_CAP = { x: 5, y: 290, z: 20 } as const
/** Depth of that cap with the machine on its riser (mm). */
export const RAISED_CAP_DEPTH = 17

export const BED_SIZE = { width: 300, height: 300 } as const

/** Readings of the probe (mm): over the empty bed, and the excess below a head. */
export const PROBE = {
  laser: { reach: 33, offset: 2 },
  printer: { reach: 27, offset: 0 },
  /** The ink head, with the machine on its riser. */
  raisedPrinter: { reach: 24, offset: 0 },
} as const

/** The zip that takes a job's programs to the machine names them in this file. */
export const JOB_DESCRIPTION = 'describe.json'

/** Each entry of its list is called "t_" and a number, in the order in which they run. */
export interface JobDescription {
  readonly task_total: number
  readonly task_list: readonly string[]
  readonly [entry: `t_${number}`]: {
    readonly cycle_num: number
    readonly tool_type: ToolType
    readonly file_name: string
  }
}
