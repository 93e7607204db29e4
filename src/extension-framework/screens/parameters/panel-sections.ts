import type { FormItem } from '@/kit'

const MAIN = [
  'processingLightSource',
  'sliceNumber',
  'power',
  'speed',
  'repeat',
  'cutValue',
  'cutPressure',
  'powerMinMaxRange',
  'dotDuration',
  'dpi',
  'colorDensity',
  'brushValue',
]
const LEADING = ['processingLightSource', 'colorDensity']
const PULSE = ['pulseWidth', 'frequency']
const CLEAN_UP = [
  'reliefCleanUp',
  'cleanUpPower',
  'cleanUpSpeed',
  'cleanUpDensity',
  'cleanUpProcessAngle',
  'cleanUpLayers',
]

/** The parameters as phones show them: what matters most first, the rest in sections of what belongs together. */
export function panelSections(fields: readonly FormItem[]): FormItem[][] {
  const named = (names: string[]) => fields.filter(({ name = '' }) => names.includes(name))
  const main: FormItem[] = []
  for (const field of named(MAIN)) {
    if (field.isLeading ?? LEADING.includes(field.name!)) main.unshift(field)
    else main.push(field)
  }
  const rest = fields.filter(({ name = '' }) => ![...MAIN, ...PULSE, ...CLEAN_UP].includes(name))
  return [main, named(PULSE), rest, named(CLEAN_UP)].filter(({ length }) => length)
}
