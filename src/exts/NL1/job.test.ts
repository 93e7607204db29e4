import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  makeFrame,
  makePrograms,
  MACHINE_INFO,
  prepareJob,
  programPaths,
  type Design,
  type Model,
  type Values,
} from '@lathmere/framework'
import { FlatbedMachine } from '../../../machines/flatbed/flatbed-machine'
import { compareLines, markedOn } from '../../../machines/motion/compare'
import { TextProgram } from '../../../machines/motion/program'
import { createTestPage, type TestPage } from '../test-page'
import { BACKLASH_TEST, bladeBaseOf, BLADE_TEST, cameraMarks, MARKS } from './calibration-programs'
import { ELEMENTS, FORMS, TYPES } from './catalogues'
import { areaOf, BED } from './config'
import { JOB } from './job'
import { marks } from './marks'

const model = {
  ...{ id: 'NL1', info: MACHINE_INFO, types: TYPES, forms: FORMS, elements: ELEMENTS, job: JOB, bed: BED, marks },
  traits: { placing: 'frame' },
  area: (_info: unknown, page: { mode: string }) => areaOf(page),
} as unknown as Model

let app: TestPage
beforeEach(async () => void (app = await createTestPage()))
afterEach(() => app.close())

const forever = new AbortController().signal
const exact = { stray: 0, missing: 0 }
const outline = (x: number, y: number) => [x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]

/** A square of 10 mm. */
const design = (mode: string, form: Values, type: string, customize: Values): Design => ({
  ...{ mode, form: { ...FORMS[mode], ...form }, customData: { axis: 180 }, layerOrder: [] },
  items: [
    { id: 'a', x: 160, y: 90, width: 10, height: 10, type: 'PATH', path: 'M160 90H170V100H160Z' },
  ] as Design['items'],
  displays: new Map([
    ['a', { processingType: type, data: { [type]: { materialType: 'customize', parameter: { customize } } } }],
  ]) as Design['displays'],
})

async function burn(text: string, about: Partial<FlatbedMachine>) {
  const machine = Object.assign(new FlatbedMachine({ model: 'NL1', timeFactor: Infinity }), about)
  machine.storeJob(() => new TextProgram(text))
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(machine.complaints).toEqual([])
  return machine.picture
}

test.each<[string, string, Values, number, [x: number, y: number]]>([
  ['on the bed', 'LASER_PLANE', { thickness: 3, cushion: 5 }, 8, [160, 90]],
  ['farther down on material that is pushed through', 'PASS_THROUGH', { focalLength: 6 }, 10, [160, 120]],
  // The canvas shows the bed turned.
  ['round a roller', 'LASER_CYLINDER', { focalLength: 10 }, 6, [90, 130]],
])('the laser burns %s where it was drawn, and in focus', async (_, mode, form, thickness, [x, y]) => {
  const { machine } = app.create(model)
  const page = design(mode, form, 'VECTOR_ENGRAVING', { power: 50, speed: 20, repeat: 1 })
  await makePrograms(machine, await prepareJob(machine, page, 'export', forever, []), {} as never, forever)
  const bed = await burn(await app.files.read2Str('task/export/gcode.txt'), { thickness })
  expect(compareLines(markedOn(bed), [outline(x, y)])).toEqual(exact)
})

test('the blade cuts where the laser has shown its frame; the user sees the lines as they were drawn', async () => {
  const { machine } = app.create(model)
  const cut = { cutPressure: 150, speed: 40, repeat: 1 }
  const prepared = await prepareJob(machine, design('KNIFE_CUT', {}, 'KNIFE_CUTTING', cut), 'export', forever, [])
  const job = await makePrograms(machine, prepared, {} as never, forever)
  const program = await app.files.read2Str('task/export/gcode.txt')
  const bed = await burn(program, { hasBlade: true })
  expect(compareLines(markedOn(bed), [outline(195, 90)])).toEqual(exact)
  expect(program).toContain('# nl1 VECTOR KNIFE HEAD\nG4 P0.1\nG0 S0\nM3 S0\nM4 S0\nG0 V-3\n')
  expect(program).toContain('\nG0 V4.8\n')
  expect(programPaths(job)).toEqual(['task/export/nl1_preview.txt'])
  expect(await app.files.read2Str('task/export/nl1_preview.txt')).toMatch(/^G1 X\S+ S1000/m)

  await makeFrame(machine, job, { power: 3, speed: 160 }, forever)
  const pointer = new FlatbedMachine({ model: 'NL1', timeFactor: Infinity })
  pointer.frame(await app.files.read2Str('task/export/border.txt'))
  expect([pointer.outline, pointer.complaints]).toEqual([[outline(195, 90)], []])
})

test('heads of elements; a cut can follow the focus down', async () => {
  const { machine } = app.create(model)
  const values = { power: 100, speed: 20, repeat: 1, cuttingDrop: true, cuttingDropValue: 2 }
  const headOf = async (thickness: number | null) => {
    const page = design('LASER_PLANE', { thickness }, 'VECTOR_CUTTING', values)
    await makePrograms(machine, await prepareJob(machine, page, 'export', forever, []), {} as never, forever)
    return (await app.files.read2Str('task/export/gcode.txt')).split(/(?=# nl1 VECTOR HEAD)|G0 X\d/)[2]
  }
  const head = [
    ...['# nl1 VECTOR HEAD', 'G4 P0.1', 'M104 X0', 'M3 S1', '# motion_start', '# motionConfig={"color":10036991}'],
    ...['# blockConfig={"powerFactor": 1, "isVector": true}', '', ''],
  ].join('\n')
  expect([await headOf(3), await headOf(null)]).toEqual([`${head}G0 Z16\n`, head])
})

test('programs by which the machine is set', async () => {
  const blade = await burn(BLADE_TEST, { hasBlade: true })
  const depthOf = (column: number, row: number) => blade.at(230 + 21.5 + 12.5 * column + 5, 170.5 + 5 * row)
  expect([depthOf(0, 0), depthOf(0, 3), depthOf(4, 9)]).toEqual([0, 77, 255])
  expect(BLADE_TEST).toContain('\nG0 V0\nG91 X-10.0\nG0 V-5\n\nG0 X-230.0\nG91 Y-5.0\n\nG0 V0.1\n')
  expect([0, 17, 49].map(bladeBaseOf)).toEqual([24, 22.3, 19.1])

  const lines = await burn(BACKLASH_TEST, {})
  const across = [200, 210, 220].map((y) => [240, y, 260, y])
  const down = [210, 220, 230].map((x) => [x, 200, x, 220])
  expect(compareLines(markedOn(lines), [...across, ...down])).toEqual(exact)

  const dots = await burn(cameraMarks(10)!, {})
  expect(MARKS.map(({ x, y }) => [-1.6, -1.4, 0, 1.4, 1.6].map((by) => dots.at(x + by, y) && 1))).toEqual(
    MARKS.map(() => [0, 1, 1, 1, 0]),
  )
  expect(cameraMarks(20)).toBeUndefined()
})
