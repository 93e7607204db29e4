import { pickBy } from 'es-toolkit'
import { PROCESSING_TYPE as TYPE } from '@/common/enums'
import type { ElementValues } from '@/extension-framework/job/values'
import type { DisplayConfigEntry, DisplayProcessData, ProcessTypeData } from './types'

/** Ids come from files: a record that inherits nothing has no surprises. */
export const emptyRecord = <T>(): Record<string, T> => Object.create(null)

export const pickKeys = <Values extends object>(record: Values | undefined, keys: readonly string[]): Partial<Values> =>
  pickBy({ ...record } as Values, (_value, key) => keys.includes(String(key)))

/** Copies plain data. `structuredClone` looks for much more, and keeps every text once more. */
export function copyRecord<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(copyRecord) as T
  const copy = { ...value }
  for (const key in copy) copy[key] = copyRecord(copy[key])
  return copy
}

export const imageTypeOf = (type: string): 'BITMAP' | 'VECTOR' => (type === 'BITMAP' ? 'BITMAP' : 'VECTOR')

/** The values that hold: a material's own only as long as nobody has changed them. */
export const activeKey = ({ materialType }: ProcessTypeData): 'official' | 'customize' =>
  materialType === 'official' ? 'official' : 'customize'
export const activeSet = (record: ProcessTypeData | undefined): ElementValues | undefined =>
  record?.parameter?.[activeKey(record)]

export const currentTypeData = (display: DisplayProcessData | undefined): ProcessTypeData | undefined =>
  display?.data[display.processingType]

const FILLED: string[] = [
  TYPE.FILL_VECTOR_ENGRAVING,
  TYPE.BITMAP_ENGRAVING,
  TYPE.RELIEF,
  TYPE.INTAGLIO,
  TYPE.INK_PRINT,
  TYPE.BRUSH_PAINTING_BLOCK,
  TYPE.ACTIVE_PRESS_FILL,
]

const ENGRAVED = 0x2366ff
const CUT = 0xfe0002

/** How the canvas shows what is processed in a type; layer colours go before these. */
export const PROCESSING_TYPE_DISPLAY_CONFIG: Record<string, DisplayConfigEntry['config']> = Object.fromEntries(
  Object.values(TYPE).map((type) => {
    const color = /CUT/.test(type) ? CUT : ENGRAVED
    return [type, { isFill: FILLED.includes(type), fillColor: color, lineColor: color }]
  }),
)

/** Form values that a page keeps when another machine takes over. */
export const CARRIED_FORM_KEYS = ['material', 'thickness', 'diameter', 'perimeter']

/** Settings of the path, and the tool: they go along when an element changes its processing type. */
export const SHARED_PARAM_KEYS: string[] = [
  'enableKerf',
  'kerfDistance',
  'enableBreakPoint',
  'breakPointMode',
  'breakPointSize',
  'breakPointCount',
  'breakPointDistance',
  'breakPointPower',
  'brush',
  'brushData',
  'officeBrush',
  'press',
  'pressWidth',
]

export const PLAN_TYPES = ['official', 'blue', 'red', 'standard', 'large', 'smaller']

/** Grey pictures burn with a range of powers, whose upper end is the power that is chosen. */
export const rangeUpTo = (power: number, [min]: number[]): number[] => [power < min ? 1 : min, power]
