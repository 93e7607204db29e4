/*
 * Runs laser jobs through generateGcode and checks what the finished program would leave on the
 * bed. The helper burn writes drawings and a manifest into a temporary folder, has the program
 * made and replays it on a simulated machine; the tests then compare marks, faults, reach and time
 * with the design, or the text itself where exact lines matter. Test pictures are drawn from
 * functions of the pixel place, so the same function can tell what a cell should hold. The tests
 * share that folder, and a further burn overwrites gcode.txt, so whatever reads the program from
 * disk has to do so before the next burn.
 */
import { mkdtempSync, readFileSync, writeFileSync, existsSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, describe, expect, test } from 'vitest'
import { compareLines, comparePicture, markedOn } from '../../machines/motion/compare'
import type { Marks } from '../../machines/motion/marks'
import { replayProgram } from '../../machines/motion/replay'
import { TK_FAMILY } from '../../machines/tk/family'
import { estimateTime } from './estimate-time'
import { generateGcode } from './generate-gcode'
import type { LaserElement, JobParams } from './manifest'
import { svgListToPng } from './pictures'
import { writePointFiles } from './point-files'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-kit-'))
afterAll(() => rmSync(folder, { recursive: true }))

const base = { power: 500, speed: 6000, layer_id: 1, priority_id: 21, repeat: 1, tail: '' }
/**
 * The head is copied into the program letter for letter, so its leading line break appears as an
 * empty line in the exact text that the test of shifted axes expects.
 */
const vectorHead = '\n# VECTOR\nG90\n# blockConfig={"powerFactor": 0.5, "isVector": true} \n'
const pictureHead =
  '# BITMAP\n# blockConfig={"powerFactor":0.5,"density":10,"power":[0,500],"bitmapMode":"grayscale","isVector":false}\n'

async function burn(elements: (LaserElement & { svg?: string })[], params: JobParams = {}) {
  // An element without svg writes nothing, so it finds whatever an earlier burn left under that
  // name, or no file at all. The job with faults further down relies on both.
  for (const { svg, filename } of elements) if (svg) writeFileSync(join(folder, filename), svg)
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ head: '# note', tail: '# end\n', params, elements }))
  const request = { inputDir: folder, outputFile: join(folder, 'gcode.txt'), manifestName: 'manifest.json' }
  const text = readFileSync(await generateGcode(request), 'utf8')
  // The lines around the text serve the replay alone. The returned text and the file that
  // estimateTime reads stay exactly as generateGcode wrote them.
  const program = `M17 S1\nM205 X400 Y400\nM207 S1\nG0 F3000\n${text}M18\n`
  const { marks, reach, ...result } = replayProgram(program, { family: TK_FAMILY, area: { width: 400, height: 400 } })
  return { text, picture: marks, box: reach, ...result }
}

/** Share of the cells of a 40 × 40 mm bed that are not as the design says. */
const difference = (picture: Marks, expected: (x: number, y: number) => number) =>
  comparePicture(picture, { left: 0, top: 0, right: 40, bottom: 40 }, expected)

/**
 * The view box of 40 by 40 has no other size beside it, so path numbers can be read as millimetres
 * on the bed: M3 4 is expected at X3 Y4 where no axis is shifted.
 */
const svg = (d: string) =>
  `<svg viewBox="0 0 40 40"><path fill="none" stroke="#000" stroke-width="1" d="${d}"></path></svg>`
/**
 * Mark that power 500 leaves, on a scale where 1000 gives 255: 127.5, rounded to 128.
 */
const half = Math.round((500 * 255) / 1000)

describe('lines', () => {
  // The circle has its centre at 20, 20 and a radius of 10, and the square from 15 to 25 lies
  // wholly inside it. The circle comes first in the drawing, so the order of burning can't simply
  // be that of the path.
  test('a cut follows its curve, inner lines first, never lit on the way', async () => {
    const circle = 'M30, 20A10 10 0 1 1 10 20A10 10 0 1 1 30 20Z'
    const hole = 'M15, 15L25, 15L25, 25L15, 25L15, 15'
    const { picture, faults, text } = await burn([
      {
        ...base,
        id: 'a',
        filename: 'a.svg',
        type: 'VECTOR',
        planningMode: 'InsideFirst',
        head: vectorHead,
        svg: svg(circle + hole),
      },
    ])
    expect(faults).toEqual([])
    // The points lie half a degree apart, and the last one closes the circle on the first. At this
    // radius the chords stray from the true curve by less than 0.0001 mm, so the comparison is not
    // disturbed by them.
    const round = Array.from({ length: 721 }, (_, i) => (i / 360) * Math.PI).flatMap((angle) => [
      20 + 10 * Math.cos(angle),
      20 + 10 * Math.sin(angle),
    ])
    const square = [15, 15, 25, 15, 25, 25, 15, 25, 15, 15]
    expect(compareLines(markedOn(picture), [round, square])).toEqual({ stray: 0, missing: 0 })
    // compareLines has settled where the lines lie; these two cells, one on the circle and one on
    // the left side of the square, settle that they were burnt at the right power.
    expect(picture.at(10, 20)).toEqual(half)
    expect(picture.at(15, 20)).toEqual(half)
    // The square inside burns before the circle around it.
    expect(text.indexOf('X15 Y15')).toBeLessThan(text.search(/X(10|30) Y20\b/))
  })

  // An offset is taken away from the place: x 0 with offset -5 becomes X5, and x 10 becomes X15.
  // The factor 0.5 turns y 10 into Y5. The second pass goes back to the same start and leaves out
  // F6000, because the feed still holds, while S500 has to return after the S0 that darkened the
  // way.
  test('rows shift and stretch the axes, passes repeat, texts are kept as they are', async () => {
    const transform = [
      { originalKey: 'P1', targetKey: 'X', factor: 1, offset: -5 },
      { originalKey: 'P2', targetKey: 'Y', factor: 0.5, offset: 0 },
    ]
    const element = { ...base, id: 'a', filename: 'a.svg', head: vectorHead, repeat: 2, svg: svg('M0 0L10 10') }
    const { text } = await burn([element], { transform })
    expect(text).toBe(
      `# note\n# transform=${JSON.stringify(transform)}\n${vectorHead}` +
        'G0 X5 Y0\nG1 X15 Y5 S500 F6000\nG1 S0\nG0 X5 Y0\nG1 X15 Y5 S500\nG1 S0\n# end\n',
    )
  })

  // Names in the first list are cut by element a in two passes, those in the second by element b
  // in one. In the second case a holds both an outer tag and a hole of the other tag, so neither
  // element can go first as a whole: a has to be split around b.
  test.each([
    ['a tag in two passes, its hole in one', ['tag1'], ['hole1'], 'hole1 tag1 tag1'],
    ['two tags with swapped settings', ['tag1', 'hole2'], ['tag2', 'hole1'], 'hole2 hole2 tag2 hole1 tag1 tag1'],
    ['tags that have nothing to do with each other', ['tag2', 'hole2'], ['tag1'], 'hole2 tag2 hole2 tag2 tag1'],
  ])('no piece falls out before it is done: %s', async (_, twice, once, order) => {
    const square = (left: number, top: number, size: number) => `M${left} ${top}h${size}v${size}h${-size}z`
    const shapes: Record<string, string> = {
      tag1: square(0, 0, 10),
      hole1: square(4, 4, 2),
      tag2: square(20, 0, 10),
      hole2: square(24, 4, 2),
    }
    const cut = (id: string, names: string[]) => ({
      ...base,
      id,
      filename: `${id}.svg`,
      planningMode: 'InsideFirst',
      head: vectorHead,
      svg: svg(names.map((name) => shapes[name]).join('')),
    })
    const { text } = await burn([{ ...cut('a', twice), repeat: 2 }, cut('b', once)])
    // A piece is known by the corner where its cut starts, whichever corner that is. Tags have
    // corners at 0 or 10 after the remainder by 20, holes at 4 or 6, so X24 Y4 gives hole2 and X30
    // Y0 gives tag2.
    const burnt = [...text.matchAll(/^G0 X(\d+) Y(\d+)/gm)].map(([, x, y]) => {
      const inTag = +x % 20
      return (inTag > 0 && inTag < 10 && +y > 0 && +y < 10 ? 'hole' : 'tag') + (+x < 20 ? 1 : 2)
    })
    expect(burnt.join(' ')).toBe(order)
    // Settings are told anew when the program changes element. The swapped case goes from a to b
    // and back to a, which makes three heads; the other two cases need one for each element.
    expect(text.match(/# VECTOR/g)).toHaveLength(order.startsWith('hole2 hole2 ') ? 3 : 2)
  })

  // The outlines span 0 to 20 and 15 to 35 across and neither holds the other, but the hole at 17,
  // 8 lies in both. Its place in the order therefore can't come from a single parent, and with a
  // drawing for each shape it must be found across elements.
  test.each([
    ['in one drawing', [[0, 1, 2]]],
    ['in a drawing each', [[0], [1], [2]]],
  ])('a hole under two outlines that cross is cut before both: %s', async (_, drawings) => {
    const shapes = ['M0 0h20v20h-20z', 'M15 5h20v10h-20z', 'M17 8h2v2h-2z']
    const cuts = drawings.map((names, i) => ({
      ...base,
      id: `${i}`,
      filename: `${i}.svg`,
      planningMode: 'InsideFirst',
      head: vectorHead,
      svg: svg(names.map((name) => shapes[name]).join('')),
    }))
    const { text } = await burn(cuts)
    const starts = [...text.matchAll(/^G0 X(\d+) Y(\d+)/gm)].map(([, x, y]) => [Number(x), Number(y)])
    expect(starts).toHaveLength(3)
    expect(starts[0]).toEqual([17, 8])
  })

  // Two tabs on a line of 20 mm sit in the middle of each half, at 5 and 15. They are 1 mm long,
  // so the cell at 4 is already outside the first gap and burns at full setting again.
  test('tabs leave gaps at their power', async () => {
    const element = { ...base, id: 'a', filename: 'a.svg', head: '', svg: svg('M0 5L20 5') }
    const { picture } = await burn([{ ...element, tab_type: 'TabNum', tab_num: 2, tab_size: 1, tab_S: 0 }])
    expect(picture.at(4, 5)).toEqual(half)
    expect(picture.at(5, 5)).toBe(0)
    expect(picture.at(10, 5)).toEqual(half)
    expect(picture.at(15, 5)).toBe(0)
  })
})

describe('pictures', () => {
  async function photo(name: string, grey: (x: number, y: number) => number, size = 200) {
    // The index runs row by row: the remainder is the column and the quotient the row, with a
    // single grey byte for each pixel.
    const pixels = Uint8Array.from({ length: size * size }, (_, i) => grey(i % size, Math.floor(i / size)))
    await sharp(pixels, { raw: { width: size, height: size, channels: 1 } })
      .png()
      .toFile(join(folder, name))
  }
  // With 200 pixels over 20 mm this gives 10 pixels per millimetre, which is also the density that
  // the head names. The run-up overDist of 2 mm is what lets the head reach from 8 to 32.
  const picture = { ...base, x: 10, y: 10, cWidth: 20, cHeight: 20, type: 'bitmap', head: pictureHead, overDist: 2 }
  // White on the left 20 columns and below row 180, a slope of grey elsewhere. The white margin
  // shows whether the scan is trimmed to the dark part: that begins 2 mm in, at 12 on the bed.
  const grey = (x: number, y: number) => (x < 20 || y > 180 ? 255 : (x + y) >> 1)
  // Expected mark at a place in millimetres, rounded twice as the power is first made a whole S
  // value. At 20, 20 the pixel is 100, 100 with grey 100; that gives S304 and a mark of 78. White
  // and all outside the picture stay 0, and the lower limit of 1 keeps a burnt cell apart from an
  // unburnt one.
  const shade = (x: number, y: number) => {
    const value =
      x < 10 || x > 30 || y < 10 || y > 30 ? 255 : grey(Math.floor((x - 10) * 10), Math.floor((y - 10) * 10))
    return value === 255 ? 0 : Math.max(1, Math.round((Math.round((500 * (255 - value)) / 255) * 255) / 1000))
  }

  // The value left is how far the head goes to that side. Dark begins at 12; a run-up of 2 mm
  // along x leads to 10, scanning along y leaves it at 12, and at 45 degrees 2 mm count as 1.4
  // across, hence 10.6.
  test.each([
    { direct: 'leftToRight', bitmapScanMode: 'zMode', left: 10 },
    { direct: 'bottomToTop', bitmapScanMode: 'oneWay', left: 10 },
    { direct: 'topToBottom', bitmapScanMode: 'zMode', left: 12 },
    { direct: 'greedyTspBottomToTop', bitmapScanMode: 'zMode', left: 10 },
    // Some models tell the angle twice.
    { direct: 'leftToRight', angle: 45, scanAngle: 45, bitmapScanMode: 'zMode', left: 10.6 },
  ])(
    'a grey photo burns as it looks: $direct, $bitmapScanMode, $angle°',
    async ({ direct, angle = 0, scanAngle, bitmapScanMode, left }) => {
      await photo('p.png', grey)
      const element = { ...picture, id: 'p', filename: 'p.png', bitmapMode: 'grayscale', bitmapScanMode }
      const result = await burn([{ ...element, scanAngle, processDirection: { direct, angle } }])
      expect(result.faults).toEqual([])
      expect(difference(result.picture, shade)).toBeLessThan(0.005)
      expect(result.box.left).toBeCloseTo(left, 0)
      // The head leaves the picture only to get up to speed.
      const { top, right, bottom } = result.box
      expect(Math.min(result.box.left, top)).toBeGreaterThanOrEqual(8)
      expect(Math.max(right, bottom)).toBeLessThanOrEqual(32)
      // The estimate is reckoned from the text of the program, the seconds come from the replay.
      // They may differ by no more than about 5 %.
      expect(estimateTime(join(folder, 'gcode.txt')) / result.seconds).toBeCloseTo(1, 1)
    },
  )

  test('a dithered photo burns point by point, in each pass', async () => {
    // One pixel in five is black, spread so that no two neighbours in a row are both dark. Each
    // dot has to be switched on and off by itself.
    const point = (x: number, y: number) => ((x * 7 + y * 13) % 5 ? 255 : 0)
    await photo('d.png', point)
    const { picture: burnt, faults } = await burn([
      { ...picture, id: 'd', filename: 'd.png', bitmapMode: 'Floyd', repeat: 2 },
    ])
    expect(faults).toEqual([])
    const isIn = (x: number, y: number) => x > 10 && x < 30 && y > 10 && y < 30
    // The mark of a dot is half even after two passes, so the replay is not expected to add them
    // up.
    expect(
      difference(burnt, (x, y) =>
        isIn(x, y) && !point(Math.floor(x * 10) - 100, Math.floor(y * 10) - 100) ? half : 0,
      ),
    ).toBeLessThan(0.005)
  })

  test('parts that stand alone are burnt one after the other where that is asked', async () => {
    // Two dark blocks of 2 by 4 mm stand at the outer edges with 16 mm of white between them.
    // Scanned in rows, the head has to cross that gap over and over, which is the time that the
    // last check wants saved.
    const isDark = (x: number, y: number) => (x < 20 || x >= 180) && y >= 100 && y < 140
    await photo('g.png', (x, y) => (isDark(x, y) ? 0 : 255))
    const element = { ...picture, id: 'g', filename: 'g.png', bitmapMode: 'grayscale' }
    const rows = await burn([{ ...element, processDirection: { direct: 'leftToRight' } }])
    const parts = await burn([{ ...element, processDirection: { direct: 'greedyTsp' } }])
    // The two ways of scanning must leave exactly the same marks. The first result lives in
    // memory, so the second burn doesn't touch it.
    expect(difference(parts.picture, (x, y) => rows.picture.at(x, y))).toBe(0)
    expect(parts.faults).toEqual([])
    expect(parts.seconds / rows.seconds).toBeLessThan(0.8)
  })

  test.each([
    { imageComposite: 'separate', x: 15, rows: 40 },
    { imageComposite: 'smart', x: 15, rows: 30 },
    // The way between them takes longer than a turn of the head.
    { imageComposite: 'smart', x: 25, rows: 40 },
    { imageComposite: 'group', x: 25, rows: 30 },
    // One lies over the other.
    { imageComposite: 'group', x: 11, rows: 40 },
  ])('two pictures are scanned together where that helps: $imageComposite, $x', async ({ x, rows, ...params }) => {
    await photo('l.png', () => 0, 20)
    await photo('r.png', () => 0, 20)
    const small = { ...picture, cWidth: 2, cHeight: 2, merge_id: 7, bitmapMode: 'grayscale' }
    const left = { ...small, id: 'l', filename: 'l.png' }
    const right = { ...small, id: 'r', filename: 'r.png', x, y: 11.03 }
    const result = await burn([left, right], params)
    // Each scanned row begins with one G0. A picture of 2 mm has 20 rows at this density; the
    // right one starts about 1 mm lower, so 10 rows can be shared and 40 become 30. The extra 0.03
    // mm keeps the two sets of rows from lining up exactly.
    expect(result.text.match(/^G0/gm)).toHaveLength(rows)
    expect(result.faults).toEqual([])
    const places = [
      [10, 10],
      [x, 11.03],
    ]
    const isDark = (px: number, py: number) =>
      places.some(([left, top]) => px > left && px < left + 2 && py > top && py < top + 2)
    // The limit is tighter than elsewhere because the pictures are small: one of them missing
    // would be 4 of 1600 square millimetres, or 0.0025, and would pass at 0.005.
    expect(difference(result.picture, (px, py) => (isDark(px, py) ? half : 0))).toBeLessThan(0.001)
  })

  test('what lies apart is burnt nearest first, what overlaps as it was drawn', async () => {
    await photo('n.png', () => 0, 20)
    // Only far and overFar overlap, between 30 and 31. overFar begins nearer to the others, yet it
    // has to wait, since it was drawn on top of far.
    const drawn = [
      { id: 'far', x: 30, y: 30 },
      { id: 'first', x: 1, y: 1 },
      { id: 'near', x: 8, y: 2 },
      { id: 'overFar', x: 29, y: 29 },
    ].map((place) => ({ ...picture, ...place, filename: 'n.png', cWidth: 2, cHeight: 2, head: `# ${place.id}\n` }))
    // Each head is a comment with the element's id, so the order of burning can be read from the
    // program.
    const orderOf = async (params: JobParams) =>
      [...(await burn(drawn, params)).text.matchAll(/^# (far|first|near|overFar)$/gm)].map(([, id]) => id)
    expect(await orderOf({ imageComposite: 'smart', imagePlanning: 'default' })).toEqual([
      'first',
      'near',
      'far',
      'overFar',
    ])
    expect(await orderOf({ imageComposite: 'separate', imagePlanning: 'default' })).toEqual(drawn.map(({ id }) => id))
  })

  test.each([1, 0.5])('a filled shape burns at full power to its edge, axis factor %d', async (factor) => {
    const body = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="10 10 20 20" width="200" height="200"><path fill="#000" d="M20 10L30 30L10 30Z"/></svg>`
    // The key f becomes the name of the picture, f.png, which the element below asks for.
    writeFileSync(join(folder, 'svg-body.json'), JSON.stringify([{ f: body }]))
    await svgListToPng(join(folder, 'svg-body.json'), folder)
    const fill = { ...picture, id: 'f', filename: 'f.png', processingType: 'FILL_VECTOR_ENGRAVING' }
    const transform = ['X', 'Y'].map((targetKey) => ({ originalKey: '', targetKey, factor: 1, offset: 0 }))
    transform[1].factor = factor
    const result = await burn([fill], { transform })
    expect(result.faults).toEqual([])
    const inside = (x: number, y: number) => y < 30 && y > 10 && Math.abs(x - 20) < (y - 10) / 2
    // The marks lie where the machine goes, so y is divided by the factor to get back to the
    // design: at 0.5 a cell at y 10 belongs to y 20 of the triangle, which is 5 mm wide to each
    // side there.
    expect(difference(result.picture, (x, y) => (inside(x, y / factor) ? half : 0))).toBeLessThan(0.005)
  })
})

test('a job at fault leaves no program behind, not even the last one', async () => {
  // This good job leaves a.svg behind for the faulty ones, so that they fail for their own fault
  // and not for a missing drawing. The empty drawing overwrites it and therefore stands last in
  // the list.
  await burn([{ ...base, id: 'a', filename: 'a.svg', head: '', svg: svg('M0 5L20 5') }])
  for (const fault of [
    { power: 1200 },
    { speed: 0 },
    { speed: 0.6 },
    { repeat: 1e5 },
    { tab_S: 4000 },
    { filename: '../a.svg' },
    { filename: 'none.svg' },
    { svg: svg('') },
  ]) {
    // An old program is put in place each time, as the failed job before has removed it. Without
    // it the check below couldn't tell a cleared path from one that was never written.
    writeFileSync(join(folder, 'gcode.txt'), 'G0 X1')
    await expect(burn([{ ...base, id: 'a', filename: 'a.svg', head: '', ...fault }])).rejects.toThrow()
    expect(existsSync(join(folder, 'gcode.txt'))).toBe(false)
  }
})

test('the way to a job that begins where the head stands takes no time', async () => {
  const element = { ...base, id: 'a', filename: 'a.svg', head: vectorHead, svg: svg('M300 300L310 300') }
  await burn([element])
  const program = join(folder, 'gcode.txt')
  // Both burns write to the same path, so this time has to be taken before the second one.
  const whole = estimateTime(program)
  await burn([{ ...element, head: `# startsAtHead=true\n${vectorHead}` }])
  // 10 mm at 100 mm/s, and the ramps at 1000 mm/s².
  expect(estimateTime(program)).toBeCloseTo(0.2)
  expect(whole).toBeGreaterThan(8)
})

test('the head goes to its height, resting axes to their place, and the laser is switched on once', async () => {
  const row = (targetKey: string) => ({ originalKey: '', targetKey, factor: 1, offset: 0 })
  const params = { transform: [row('X'), row('U')], start: { x: 3, y: 110 }, openLaserStr: 'M141\nG4 P0.5\n' }
  const line = { ...base, id: 'a', filename: 'a.svg', head: '# A\n', svg: svg('M1 2L5 2'), z: 14 }
  const { text } = await burn([line, { ...line, id: 'b', head: '# B\n', z: undefined }], params)
  // The design moves X and U, so Y rests and is sent to the start place first, while start.x goes
  // unused. The second line has no height, as JSON drops undefined, and it is burnt from X5 back
  // to X1 because the head already stands there. The text that opens the laser comes before the
  // first cut and isn't repeated.
  expect(text.slice(text.indexOf('\nG0') + 1)).toBe(
    'G0 Y110\n# A\nG0 Z14\nG0 X1 U2\nM141\nG4 P0.5\nG1 X5 S500 F6000\nG1 S0\n' +
      '# B\nG0 X5 U2\nG1 X1 S500 F6000\nG1 S0\n# end\n',
  )
})

test('a head that is up at Z0 sinks over its work, and rises before it goes to a higher one', async () => {
  const line = { ...base, filename: 'a.svg', head: '', svg: svg('M1 2L5 2') }
  const [low, lowest, high] = [14, 20, 5].map((z) => ({ ...line, id: z, z }))
  const white = sharp({ create: { width: 9, height: 9, channels: 3, background: 'white' } })
  await white.toFile(join(folder, 'white.png'))
  // A white picture has nothing to burn. Its height of 30 must not show up among the moves.
  const nothing = { ...base, id: 'white', filename: 'white.png', type: 'bitmap', cWidth: 9, cHeight: 9, z: 30 }
  const { text } = await burn([low, lowest, nothing, high], { sinksOverWork: true })
  // Larger Z is lower here. The pattern keeps the first word of each travel: X comes before Z14
  // and Z20, where the head sinks, but after Z5, where it rises. Lines are taken from whichever
  // end is at hand.
  expect(text.match(/^G0 [XZ]\S*/gm)).toEqual(['G0 X1', 'G0 Z14', 'G0 X5', 'G0 Z20', 'G0 Z5', 'G0 X1'])
})

// In the first row only the pause counts. In the second, 100 mm at 100 mm/s take 1 s and the ramps
// 0.1 s; G100 F60 must not be taken for a feed. In the third, 10 mm and then 5 mm at 10 mm/s make
// 1.5 s; read as an absolute place, Z-5 would be a way of 15 mm.
test.each([
  ['M523P40\nM6 P1\nG4 P0.5\n', 0.5],
  ['G0 F6000\nG100 F60\nG0 X100\n', 1.1],
  ['G0 Z10 F600\nG91\nG0 Z-5\n', 1.5],
])('an estimate knows what takes time: %j', (program, seconds) => {
  writeFileSync(join(folder, 'time.txt'), program)
  expect(estimateTime(join(folder, 'time.txt'))).toBeCloseTo(seconds)
})

test('point files lie on the design and carry power as a share of the full one', async () => {
  const transform = [
    { originalKey: 'P1', targetKey: 'X', factor: 1, offset: -5 },
    { originalKey: 'P2', targetKey: 'Y', factor: 1, offset: 0 },
  ]
  await burn([{ ...base, id: 'a', filename: 'a.svg', head: vectorHead, svg: svg('M3 4L3 10') }], { transform })
  expect(writePointFiles(join(folder, 'gcode.txt'), join(folder, 'points-'))).toBe(1)
  // The bytes are copied first because the buffer of a file read may start inside a larger block,
  // and Float32Array would then see more than the file.
  const floats = new Float32Array(new Uint8Array(readFileSync(join(folder, 'points-0'))).buffer)
  // The program has X8 for x 3 because of the offset; the point file has to undo that. Numbers are
  // grouped by kind rather than by point: both places first, then 0 and 6, which fit the 6 mm from
  // y 4 to y 10.
  expect([...floats]).toEqual([3, 4, 3, 10, 0, 6, 1000, 1000, 1, 1, 0, 0])
})
