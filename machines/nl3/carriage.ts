import { TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { addPoints, type Point } from '@/geometry/points'
import type { Tool } from '../motion/tool'
import { ACTIVE_HEADS, type ActiveHead, type Head, PASSIVE_HEADS, type PassiveHead } from './heads'

export interface Fitted {
  active: ActiveHead
  passive: PassiveHead
}

/** Height of what usually lies on the bed, and where on the Z axis the tools of each holder touch it (mm). */
export const SHEET_HEIGHT = 3
const TOUCH = { active: 25, passive: 24.6 }

const ROTATING: readonly ActiveHead[] = ['knife', 'press', 'disc']
/** The heads with which each tool of a job works. */
const OF_ACTIVE: Partial<Record<ToolType, readonly ActiveHead[]>> = {
  [TOOL_TYPE.LASER]: ['laser5', 'laser10', 'laser20'],
  [TOOL_TYPE.PRINTER]: ['printer'],
  [TOOL_TYPE.KNIFE_DRIVING]: ROTATING,
}
const OF_PASSIVE: Partial<Record<ToolType, PassiveHead>> = {
  [TOOL_TYPE.KNIFE_DRIVED]: 'knife',
  [TOOL_TYPE.BRUSH]: 'pen',
  [TOOL_TYPE.BRUSH_CUSTOM]: 'pen',
}

/** Whose record it is: those of a calibration begin with "R1" and "R2". */
const nameOf = (record: string) => /^R\d/.exec(record)?.[0] ?? ''

/** Two holders, what people have fitted into them, and what the machine remembers of it. */
export class Carriage implements Fitted {
  active: ActiveHead = 'laser20'
  passive: PassiveHead = 'none'
  /** The lever that holds the active head. */
  isLocked = true
  penColour = '#000000'
  /** Way from the active head's proper place to its own, with its height (mm). */
  readonly miss = { x: 0, y: 0, z: 0 }
  /** Counts of how often each head was fitted. */
  readonly counts: Record<string, number> = {}
  /**
   * Counts of how often heads were fitted, by the names under which their serial numbers are kept: the rotating tools
   * sit in one head.
   */
  private readonly exchanges: Record<string, number> = {}
  private readonly offsets = new Map<string, string>()

  get head(): Head {
    return ACTIVE_HEADS[this.active]
  }

  get isRotating() {
    return ROTATING.includes(this.active)
  }

  fit({ active, passive }: Partial<Fitted>) {
    this.active = active ?? this.active
    this.passive = passive ?? this.passive
    const heads: (Head | undefined)[] = [active && ACTIVE_HEADS[active], passive && PASSIVE_HEADS[passive]]
    for (const head of heads) if (head?.counter) this.counts[head.counter] = (this.counts[head.counter] ?? 0) + 1
  }

  /** Another head of the same kind takes the place of the active one. */
  exchange() {
    const name = this.head.serial?.kept ?? ''
    this.exchanges[name] = (this.exchanges[name] ?? 0) + 1
    this.fit({ active: this.active })
  }

  /** The serial number of an active head, if it has one. */
  serialOf(name: ActiveHead): string {
    const { serial }: Head = ACTIVE_HEADS[name]
    return serial ? `${serial.kept}-${String(1 + (this.exchanges[serial.kept] ?? 0)).padStart(4, '0')}` : ''
  }

  /** Keeps how far a head was found to sit from its place: "R1X0.2Y0Z30", or several such records. */
  keepOffsets(type: string, records: string) {
    for (const record of records.match(/R\d[^R]*/g) ?? [records]) this.offsets.set(type + nameOf(record), record)
  }

  offsetOf(type: string, name: string): string {
    return this.offsets.get(type + nameOf(name)) ?? ''
  }

  /** Where the active head works, from the place of the axes (mm). */
  get besideActive(): Point {
    return addPoints(this.head.beside, this.miss)
  }

  /** Where the active tool touches what usually lies on the bed, on the Z axis (mm). */
  get touch(): number {
    return TOUCH.active + this.miss.z
  }

  /** What works with a tool of a job, on material of this height. */
  use(tool: ToolType, thickness: number): { beside: Point; tool?: Tool } {
    const isPassive = !!OF_PASSIVE[tool]
    const head: Head = isPassive ? PASSIVE_HEADS[this.passive] : this.head
    const contact = (isPassive ? TOUCH.passive : this.touch) + SHEET_HEIGHT - thickness
    return { beside: isPassive ? head.beside : this.besideActive, tool: head.createTool?.(contact, this.penColour) }
  }

  /** What is wrong with the heads for a job with these tools, in the machine's words; nothing when all fit. */
  missingFor(tools: readonly ToolType[]): string {
    if (tools.length !== new Set(tools.map((tool) => !!OF_ACTIVE[tool])).size) return 'COMBINE TOOL ERROR'
    const missing = tools.find((tool) => !OF_ACTIVE[tool]?.includes(this.active) && OF_PASSIVE[tool] !== this.passive)
    if (missing) return `NO ${missing.toUpperCase()}`
    // Nobody may work at an open machine beside a bare blade.
    return tools.includes(TOOL_TYPE.BRUSH_CUSTOM) && this.isRotating ? 'BRUSH_CUSTOM && KNIFE_DRIVING' : ''
  }
}
