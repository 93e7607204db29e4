import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { toolPicture, type About, type App, type Program } from '@lathmere/framework'
import { PRESSES, type Nl3Element } from './catalogues'
import { HEADS } from './heads'
import { headOf } from './job/tasks'

/** Tool of a program, which its elements tell. */
export type Tool = Pick<Program, 'elements'>

/** Name and picture by which the user knows a tool. */
interface ToolLook {
  readonly name: string
  readonly picture?: string
  readonly isActive: boolean
}

const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

/** Lasers are told apart only where a job says which one it wants. */
export const wattsWanted = ({ elements: [first] }: Tool): number =>
  Number(/^laser_(\d+)W$/.exec(first?.params.laser ?? '')?.[1] ?? 0)

export function lookOf(tool: Tool, { text }: Pick<App, 'text'>, tellsLaser?: boolean): ToolLook {
  const head = headOf(tool)
  const { label, picture = '', isActive } = HEADS[head]
  const { brushData: pen, press }: Nl3Element = tool.elements[0]?.params ?? {}
  if (head === 'BRUSH' && pen) {
    const { office, colorName, label, brushWidth, pictureStr = '' } = pen
    const words = [text(colorName), ...(office ? [text(label), `${brushWidth} ${text('device.nl2.mm')}`] : [label])]
    return {
      name: words.join(' '),
      isActive,
      picture: toolPicture(`passive${office ? 'Brush' : ''}${capitalized(pictureStr)}`) ?? toolPicture('passiveBrush'),
    }
  }
  const watts = tellsLaser && head === 'LASER' ? wattsWanted(tool) : 0
  // The user changes the tip of the press between two tasks.
  const tip = head === 'ACTIVE_PRESS' && press ? ` (${text(PRESSES[press]?.label ?? press)})` : ''
  const name = text(label) + (watts ? ` ${watts} W` : tip)
  return { name, picture: toolPicture(picture), isActive }
}

/** Whether a job says which laser it wants: only where tools are combined. */
export const tellsLaser = (mode?: string) => mode === MODE.FREE_COMBINATION

/** Tools that have to be on the carriage for a run; without one, the laser. */
export const toolsFor = ({ run }: About): readonly Tool[] => run?.programs ?? [{ elements: [] }]

/** Active heads last, as they stand on the machine. */
export const looksFor = (about: About, app: Pick<App, 'text'>): ToolLook[] =>
  toolsFor(about)
    .map((tool) => lookOf(tool, app, tellsLaser(about.job?.mode)))
    .sort((a, b) => Number(a.isActive) - Number(b.isActive))
