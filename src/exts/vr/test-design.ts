import type { Design, Model, PageForm } from '@lathmere/framework'

const square = (id: string, x: number, y: number) => ({
  id,
  x,
  y,
  width: 10,
  height: 10,
  type: 'PATH',
  layerTag: 'a',
  path: `M${x} ${y}H${x + 10}V${y + 10}H${x}Z`,
})

const line = (processingLightSource: string) => ({
  processingType: 'VECTOR_ENGRAVING',
  processIgnore: false,
  data: {
    VECTOR_ENGRAVING: {
      materialType: 'customize',
      parameter: { customize: { power: 50, speed: 100, repeat: 1, processingLightSource } },
    },
  },
})

/** A blue square of 10 mm, and one for the infrared source 20 mm to its right. */
export const twoSquares = (
  { forms }: Pick<Model<any, any>, 'forms'>,
  { mode = 'LASER_PLANE', form = {}, x, y }: { mode?: string; form?: PageForm; x: number; y: number },
): Design => ({
  mode,
  form: { ...forms[mode], ...form },
  layerOrder: [],
  items: [square('blue', x, y), square('red', x + 20, y)],
  displays: new Map([
    ['blue', line('blue')],
    ['red', line('red')],
  ]),
})

/** The box around what a frame shows, in hundredths of a millimetre. */
export function boxOf(lines: readonly (readonly number[])[]): number[] {
  const places = (from: 0 | 1) => lines.flatMap((line) => line.filter((_, i) => i % 2 === from))
  const edges = [Math.min(...places(0)), Math.min(...places(1)), Math.max(...places(0)), Math.max(...places(1))]
  return edges.map((edge) => Math.round(edge * 100) / 100)
}

export const outline = (x: number, y: number) => [x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]
