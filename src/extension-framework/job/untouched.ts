import { isEqual } from 'es-toolkit'
import { PROCESSING_TYPE as TYPE } from '@/common/enums'
import type { Machine } from '../machine/machine'
import { recommendedPlan } from '../machine/offers'
import type { Plan } from '../screens/parameters/matrix/matrix'
import type { Job } from './job'
import type { ElementValues, GroupValues } from './values'

const SKIPPED: string[] = [TYPE.BRUSH_PAINTING_BLOCK, TYPE.BRUSH_PAINTING_LINE, TYPE.INK_PRINT]
const PRESSED: string[] = [TYPE.ACTIVE_PRESS, TYPE.ACTIVE_PRESS_FILL]
const CUT: string[] = [TYPE.ACTIVE_KNIFE_CUT, TYPE.ACTIVE_DISC_PRESS, ...PRESSED]

const POWER_TIP = 'device.process.before_process_default_data_power_tips'
const PRESSURE_TIP = 'device.process.before_process_default_data_pressure_tips'
const CUT_TIP = 'device.process.before_process_default_data_cut_tips'

function keyParameter(type: string, defaults: ElementValues): 'cutValue' | 'cutPressure' | 'power' {
  if (CUT.includes(type)) return 'cutValue'
  if (type === TYPE.KNIFE_CUTTING) return 'cutValue' in defaults ? 'cutValue' : 'cutPressure'
  return 'power'
}

/**
 * Whether an engraving burns as the strongest sample of the user's own test card. All that is drawn on such a material
 * begins with it; cuts often want just that.
 */
function isStrongestSample(machine: Machine, material: object | undefined, params: GroupValues): boolean {
  const { processingType, processingLightSource = '', power, speed } = params
  if (processingType === TYPE.VECTOR_CUTTING) return false
  const plan: Plan = recommendedPlan(machine, processingType, material, processingLightSource, params).data
  return !!plan.paraMatrix?.matrixPoint && power === plan.power && speed === plan.speed
}

export interface Untouched {
  tip: string
  value: unknown
  ids: string[]
}

/** The first elements whose power or cutting depth nobody has set. */
export function findUntouched(machine: Machine, { mode, form, elements }: Job): Untouched | undefined {
  const { model, app } = machine
  const material = app.form.materials.find(({ id }) => id === form.material)
  for (const { params, items } of elements) {
    const ids = items.map(({ id }) => id)
    const { processingType, powerMinMaxRange } = params
    const isPicture = processingType === TYPE.BITMAP_ENGRAVING
    if (SKIPPED.includes(processingType) || (mode === 'PRINTER_KNIFE_CUT' && isPicture)) continue
    const defaults = model.elements[processingType] ?? {}
    if (isPicture && powerMinMaxRange && isEqual(powerMinMaxRange, defaults.powerMinMaxRange))
      return { tip: POWER_TIP, value: powerMinMaxRange.join('~'), ids }
    const key = keyParameter(processingType, defaults)
    const isDefault = params[key] !== undefined && params[key] === defaults[key]
    if (!isDefault && !isStrongestSample(machine, material, params)) continue
    const tip = key === 'power' ? POWER_TIP : PRESSED.includes(processingType) ? PRESSURE_TIP : CUT_TIP
    return { tip, value: params[key], ids }
  }
  return undefined
}
