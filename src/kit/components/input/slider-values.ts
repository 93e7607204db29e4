interface SliderScale {
  min: number
  max: number
  step: number
}

export type SliderValue = number | [low: number, high: number]

/** The nearest value on the slider's steps. */
function toStep(value: number, { min, max, step }: SliderScale): number {
  const steps = Math.round((value - min) / (step || 1))
  const settled = Number((min + steps * (step || 1)).toPrecision(12))
  return Math.min(Math.max(settled, min), Math.max(min, max))
}

/** The place of a value on the bar, from 0 to 1. */
export const shareOf = (value: number, { min, max }: SliderScale): number =>
  max > min ? Math.min(Math.max((value - min) / (max - min), 0), 1) : 0

export const valueAt = (share: number, scale: SliderScale): number =>
  toStep(scale.min + share * (scale.max - scale.min), scale)

/** The thumb nearer to a value: 0 for the low one. Where both stand together, the one that has room. */
export function nearerThumb([low, high]: [number, number], value: number): 0 | 1 {
  if (low === high) return value > low ? 1 : 0
  return Math.abs(value - low) <= Math.abs(value - high) ? 0 : 1
}

/** Moves one thumb; it stops at the other. */
export function moveThumb(value: SliderValue, thumb: 0 | 1, to: number): SliderValue {
  if (!Array.isArray(value)) return to
  return thumb === 0 ? [Math.min(to, value[1]), value[1]] : [value[0], Math.max(to, value[0])]
}

/** The value that a key moves a thumb to. */
export function valueByKey(key: string, value: number, scale: SliderScale): number | undefined {
  const steps: Record<string, number> = {
    ArrowLeft: -1,
    ArrowDown: -1,
    ArrowRight: 1,
    ArrowUp: 1,
    PageDown: -10,
    PageUp: 10,
  }
  if (key in steps) return toStep(value + steps[key] * (scale.step || 1), scale)
  if (key === 'Home') return scale.min
  if (key === 'End') return scale.max
  return undefined
}
