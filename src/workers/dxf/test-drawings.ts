/** Kind of an entity, then codes and values in turn. */
type Record = (string | number)[]

/** Codes and values as a file has them, in one text. */
export const codes = (text: string): string[] => text.split(' ')

const groups = ([kind, ...rest]: Record) => {
  const lines = ['0', kind]
  for (let i = 0; i < rest.length; i += 2) lines.push(rest[i], rest[i + 1])
  return lines
}
const section = (name: string, lines: Record) =>
  lines.length ? ['0', 'SECTION', '2', name, ...lines, '0', 'ENDSEC'] : []

interface Content {
  /** Number of the drawing's unit. */
  unit?: number
  /** By name: the number of the colour, below zero when the layer is switched off, and 1 when it is frozen. */
  layers?: { [name: string]: [colour: number, flags?: number] }
  /** By name; the first two numbers are the block's base point. */
  blocks?: { [name: string]: [x: number, y: number, ...entities: Record[]] }
  /** Names of blocks that stand for other files. */
  links?: string[]
  entities: Record[]
}

export function drawing({ unit, layers = {}, blocks = {}, links = [], entities }: Content): string {
  const header = unit === undefined ? [] : ['9', '$INSUNITS', '70', unit]
  const layerLines = Object.entries(layers).flatMap(([name, [colour, flags = 0]]) =>
    groups(['LAYER', 2, name, 70, flags, 62, colour]),
  )
  const blockLines = Object.entries(blocks).flatMap(([name, [x, y, ...content]]) => [
    '0',
    'BLOCK',
    '2',
    name,
    '10',
    x,
    '20',
    y,
    ...content.flatMap(groups),
    '0',
    'ENDBLK',
  ])
  const linkLines = links.flatMap((name) => groups(['BLOCK', 2, name, 70, 4, 10, 0, 20, 0, 1, 'part.dwg']))
  const body = section('ENTITIES', entities.flatMap(groups))
  return [
    ...section('HEADER', header),
    ...section('TABLES', layerLines),
    ...section('BLOCKS', [...blockLines, ...linkLines]),
    ...body,
    '0',
    'EOF',
    '',
  ].join('\n')
}

const line = (x0: number, y0: number, x1: number, y1: number): Record => ['LINE', 10, x0, 20, y0, 11, x1, 21, y1]

/** Drawings as people bring them, each with its size in millimetres. */
export const DRAWINGS: { name: string; text: string; width: number; height: number }[] = [
  {
    name: 'arcs',
    text: drawing({
      unit: 4,
      entities: [
        // A slot of two lines and two half circles, a bow of more than half a circle, a hole and an oval.
        ['LWPOLYLINE', ...codes('90 4 70 1 10 0 20 0 10 30 20 0 42 1 10 30 20 10 10 0 20 10 42 1')],
        ['LWPOLYLINE', ...codes('90 2 70 0 10 10 20 20 42 -2 10 18 20 20')],
        ['ARC', 10, 40, 20, 5, 40, 10, 50, 270, 51, 90],
        ['CIRCLE', 10, 5, 20, 5, 40, 2],
        ['ELLIPSE', ...codes('10 15 20 5 11 6 21 0 40 0.5 41 0 42 6.283185307179586')],
      ],
    }),
    width: 55,
    height: 33,
  },
  {
    name: 'rounded numbers',
    text: drawing({
      unit: 4,
      entities: [
        ['LWPOLYLINE', ...codes('90 3 70 1 10 0 20 0 42 1e-16 10 30 20 0 10 30 20 10')],
        ['ELLIPSE', ...codes('10 50 20 0 11 -20 21 0 40 0.5 41 0 42 6.2832')],
        ['ELLIPSE', ...codes('10 50 20 0 11 0 21 30 40 0.5 41 0 42 6.2831')],
        ['ARC', ...codes('10 -980 20 0 40 1000 50 0 51 0.01')],
        ['ARC', ...codes('10 -999980 20 0 40 1000000 50 359.9999 51 0.0001')],
      ],
    }),
    width: 70,
    height: 60,
  },
  {
    name: 'lines far away from a forgotten dot',
    text: drawing({
      unit: 4,
      entities: [line(0, 0, 0, 0), line(5e5, 4e6, 5e5 + 90, 4e6 + 50), ['CIRCLE', 10, 5e5 + 95, 20, 4e6 + 9, 40, 5]],
    }),
    width: 100,
    height: 50,
  },
  {
    name: 'blocks in blocks',
    text: drawing({
      unit: 5,
      blocks: {
        side: [1, 1, line(1, 1, 2, 1)],
        corner: [0, 0, ['INSERT', 2, 'side', 10, 0, 20, 0], ['INSERT', 2, 'side', 10, 0, 20, 0, 50, 90]],
        itself: [0, 0, line(0, 0, 1, 0), ['INSERT', 2, 'itself', 10, 100, 20, 0]],
      },
      entities: [
        ['INSERT', 2, 'corner', 10, 0, 20, 0, 41, 2, 42, 3],
        ['INSERT', 2, 'itself', 10, 0, 20, 0],
        ['INSERT', 2, 'missing', 10, 500, 20, 0],
      ],
    }),
    width: 20,
    height: 30,
  },
  {
    name: 'splines',
    text: drawing({
      unit: 4,
      entities: [
        [
          'SPLINE',
          ...codes('70 8 71 3 72 8 73 4'),
          ...[0, 0, 0, 0, 1, 1, 1, 1].flatMap((knot) => [40, knot]),
          ...codes('10 0 20 0 10 0 20 40 10 60 20 40 10 60 20 0'),
        ],
      ],
    }),
    width: 60,
    height: 30,
  },
  {
    name: 'hatches',
    text: drawing({
      unit: 4,
      entities: [
        [
          'HATCH',
          ...codes(
            '8 0 10 0 20 0 30 0 2 SOLID 70 1 71 0 91 2 92 1 93 3 72 1 10 0 20 0 11 40 21 0 72 1 10 40 20 0 11 40 21 20 72 1 10 40 20 20 11 0 21 0 97 0 92 3 72 1 73 1 93 2 10 10 20 30 42 1 10 20 20 30 42 1 97 0 75 1 76 1 98 1 10 900 20 900',
          ),
        ],
      ],
    }),
    width: 40,
    height: 35,
  },
  {
    name: 'inches',
    text: drawing({ unit: 1, entities: [line(0, 0, 10, 5)] }),
    width: 254,
    height: 127,
  },
]
