import { BED_SIZE, HEAD_CODE, HEAD_OFFSETS, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import type { Point } from '@/geometry/points'
import type { Tool } from '../motion/tool'
import { disc, dragKnife, pen, turnedKnife } from '../motion/tools'

/** Something that fits into one of the two holders. */
export interface Head {
  label: string
  /** By which the machine tells that it is fitted. */
  code: number
  /** From the place that the axes tell to the one where it works (mm). */
  beside: Point
  /** Of a laser. */
  watts?: number
  /** Kind under which the machine knows its serial number. */
  serial?: 'LASER' | 'PRINTER' | 'ACTIVE'
  /** What it leaves when it is lowered to `contact`; a laser burns, and a print head is ruled by its program. */
  createTool?(contact: number, colour: string): Tool
}

const away = ({ x, y }: Point): Point => ({ x: -x, y: -y })
const laser = (watts: 5 | 10 | 20): Head => ({
  ...{ label: `Laser ${watts} W`, code: HEAD_CODE.LASER[watts][0], watts, serial: 'LASER' },
  beside: away(HEAD_OFFSETS.laser_to_redCross),
})
const rotating = (label: string, code: number, createTool: Head['createTool']): Head => ({
  ...{ label, code, serial: 'ACTIVE', createTool },
  beside: away(HEAD_OFFSETS.active_cut_to_redCross),
})
const passive = (label: string, code: number, createTool?: Head['createTool']): Head => ({
  ...{ label, code, createTool },
  beside: away(HEAD_OFFSETS.passive_to_redCross),
})

const CUT = { medium: 'cut #28313b', depth: 'Z' } as const

export const ACTIVE_HEADS = {
  laser20: laser(20),
  laser10: laser(10),
  laser5: laser(5),
  printer: { label: 'Ink-jet head', code: HEAD_CODE.PRINTER, beside: { x: 36, y: -7 }, serial: 'PRINTER' },
  knife: rotating('Turned knife', HEAD_CODE.CUT, (contact) => turnedKnife({ ...CUT, contact, trail: 3.1 })),
  press: rotating('Press', HEAD_CODE.PRESS, (contact) => pen({ medium: 'foil #b8892b', depth: 'Z', contact })),
  disc: rotating('Disc knife', HEAD_CODE.DISC, (contact) => disc({ ...CUT, contact, reach: 0 })),
  none: { label: 'Nothing', code: HEAD_CODE.NO_ACTIVE, beside: { x: 0, y: 0 } },
} satisfies Record<string, Head>
export type ActiveHead = keyof typeof ACTIVE_HEADS

export const PASSIVE_HEADS = {
  none: passive('Nothing', HEAD_CODE.NO_PASSIVE),
  knife: passive('Drag knife', HEAD_CODE.KNIFE, (contact) => dragKnife({ ...CUT, contact, trail: 0.5 })),
  pen: passive('Pen', HEAD_CODE.PEN, (contact, colour) => pen({ medium: `pen ${colour}`, depth: 'Z', contact })),
} satisfies Record<string, Head>
export type PassiveHead = keyof typeof PASSIVE_HEADS

/** Places of the Z axis at which the tools of each holder touch the bare bed (mm). */
const TOUCH = { active: 25, passive: 24.6 }

export interface Fitted {
  active: ActiveHead
  passive: PassiveHead
}

const TOOLS_OF_ACTIVE: Partial<Record<ToolType, (ActiveHead | undefined)[]>> = {
  [TOOL_TYPE.LASER]: ['laser5', 'laser10', 'laser20'],
  [TOOL_TYPE.PRINTER]: ['printer'],
  [TOOL_TYPE.KNIFE_DRIVING]: ['knife', 'press', 'disc'],
}
const TOOLS_OF_PASSIVE: Partial<Record<ToolType, PassiveHead>> = {
  [TOOL_TYPE.KNIFE_DRIVED]: 'knife',
  [TOOL_TYPE.BRUSH]: 'pen',
  [TOOL_TYPE.BRUSH_CUSTOM]: 'pen',
}

/** What is wrong with the heads for programs of these tools, in the machine's words; nothing when all fit. */
export function missingHead(tools: readonly ToolType[], { active, passive }: Fitted): string {
  const isPowered = (tool: ToolType) => !!TOOLS_OF_ACTIVE[tool]
  if (tools.length !== new Set(tools.map(isPowered)).size) return 'COMBINE TOOL ERROR'
  for (const tool of tools) {
    const isFitted = isPowered(tool) ? TOOLS_OF_ACTIVE[tool]!.includes(active) : TOOLS_OF_PASSIVE[tool] === passive
    if (!isFitted) return `NO ${tool.toUpperCase()}`
    // Nobody may work at an open machine beside a bare blade.
    if (tool === TOOL_TYPE.BRUSH_CUSTOM && TOOLS_OF_ACTIVE[TOOL_TYPE.KNIFE_DRIVING]!.includes(active))
      return 'BRUSH_CUSTOM && KNIFE_DRIVING'
  }
  return ''
}

/** The head that works with a tool. */
export const headFor = (tool: ToolType, { active, passive }: Fitted): { head: Head; touch: number } =>
  TOOLS_OF_PASSIVE[tool]
    ? { head: PASSIVE_HEADS[passive], touch: TOUCH.passive }
    : { head: ACTIVE_HEADS[active], touch: TOUCH.active }

export const BED = BED_SIZE
