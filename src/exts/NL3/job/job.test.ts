import sharp from 'sharp'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { watch } from 'vue'
import { HEAD_CODE } from '@lathmere/common'
import {
  traceFrame,
  frameSettings,
  makePrograms,
  messageServices,
  passChecks,
  prepareJob,
  progressOf,
  type PageForm,
} from '@lathmere/framework'
import type { Attachment } from '../../../../machines/nl3/attachments'
import { startNl3Device } from '../../../../machines/nl3/nl3-device'
import type { Nl3Machine } from '../../../../machines/nl3/nl3-machine'
import { compareLines, markedOn } from '../../../../machines/motion/compare'
import { TextProgram } from '../../../../machines/motion/program'
import { forever, sendDesign, squareDesign, squareOutline } from '../../test-job'
import { createTestPage, type TestPage } from '../../test-page'
import type { Nl3Form } from '../catalogues'
import type { Nl3 } from '../info'
import { model } from '..'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

const design = (x: number, y: number, form: Nl3Form = { focalLen: 30 }) =>
  squareDesign(model, { mode: 'LASER_PLANE', form, x, y })

async function connect(timeFactor = Infinity, prepare?: (device: Nl3Machine) => void) {
  const simulated = await startNl3Device({ address: `${testPage.block}.2`, timeFactor })
  prepare?.(simulated.machine)
  testPage.atEnd(() => simulated.close())
  const { machine, told } = testPage.create(model, { form: { materials: [] } })
  await testPage.attach(machine, await testPage.lineTo(simulated.machine.address))
  return { machine, told, device: simulated.machine }
}
const until = (machine: Nl3, state: string) => expect.poll(() => machine.info.status).toBe(state)

test.each([
  [0, 0],
  [60, 40],
  [290, 290],
])('the laser burns what is drawn at %i, %i right there, and in focus', async (x, y) => {
  const { machine, device } = await connect()
  await sendDesign(machine, design(x, y))
  await until(machine, 'BEFORE_START')
  device.pressStart()
  await until(machine, 'FINISH_PROCESS')
  expect(compareLines(markedOn(device.picture.of('beam')), [squareOutline(x, y)])).toEqual({ stray: 0, missing: 0 })
  expect(device.complaints).toEqual([])
  expect(progressOf(machine).status).toBe('FINISH_PROCESS')
})

const IN_FOCUS: Nl3Form = { focalLen: 30 }

test('cuts are blown at also by a newer air pump, which the machine tells by its firmware alone', async () => {
  const { machine } = await connect(Infinity, (device) => {
    device.setPart('pump', true)
    device.tellsPump = false
  })
  const page = squareDesign(model, { mode: 'LASER_PLANE', form: IN_FOCUS, x: 0, y: 0, type: 'VECTOR_CUTTING' })
  const prepared = await prepareJob(machine, page, 'burn', forever)
  const { folder, runs } = await makePrograms(machine, prepared, frameSettings(machine), forever)
  expect(await machine.app.files.readText(folder + runs[0].programs[0].name)).toContain('M15 S100\n')
})

test('an air pump counts from when it is plugged in until it is pulled out, and makes no job of a frame', async () => {
  const { machine, device } = await connect(1)
  await traceFrame(machine, design(60, 40), frameSettings(machine), forever)
  await until(machine, 'FRAME_WORKING')
  const states: string[] = []
  const stop = watch(
    () => machine.info.status,
    (status) => states.push(status),
    { flush: 'sync' },
  )
  for (const hasPump of [true, false]) {
    device.setPart('pump', hasPump)
    await expect.poll(() => machine.info.hasAirPump).toBe(hasPump)
  }
  stop()
  expect(states).not.toContain('START_PROCESS')
})

test.each<[Attachment, form: PageForm]>([
  ['roller', {}],
  ['chuck', { rotaryAttachmentType: 'catch', perimeter: 50 * Math.PI }],
])(
  'a cylinder on the %s is burnt round where it was drawn, from the place of the head on',
  async (attachment, form) => {
    const { machine, device } = await connect()
    device.attachment = attachment
    device.setPart('riser', true)
    device.setPart('board', false)
    await expect.poll(() => machine.info.hasBaseBoard).toBe(false)
    device.moveHead(0, 40)
    await expect.poll(() => machine.info.place).toEqual({ x: 0, y: 40 })
    const page = squareDesign(model, { mode: 'LASER_CYLINDER', form: { ...IN_FOCUS, ...form }, x: 60, y: 60 })
    await sendDesign(machine, page)
    await until(machine, 'BEFORE_START')
    const basis = () => model.job.basis!(machine.info, page)
    const made = basis()
    device.pressStart()
    await until(machine, 'FINISH_PROCESS')
    expect(compareLines(markedOn(device.picture), [squareOutline(60, 60)])).toEqual({ stray: 0, missing: 0 })
    expect(device.complaints).toEqual([])
    // The next job finds the head over the cylinder, and is made anew where the user moves it.
    await expect.poll(() => machine.info.place).toEqual({ x: 0, y: 40 })
    expect(basis()).toEqual(made)
    device.moveHead(0, 70)
    await expect.poll(basis).not.toEqual(made)
  },
)

test.each<[type: string, mode: string, heads: Parameters<Nl3Machine['fit']>[0], medium: string]>([
  ['BRUSH_PAINTING_LINE', 'BRUSH_PAINTING', { passive: 'pen' }, 'pen #000000'],
  ['ACTIVE_PRESS', 'PRESS_PRINT', { active: 'press' }, 'foil #b8892b'],
  ['KNIFE_CUTTING', 'KNIFE_COMBINE', { passive: 'knife' }, 'cut #28313b'],
  ['ACTIVE_KNIFE_CUT', 'KNIFE_COMBINE', { active: 'knife' }, 'cut #28313b'],
  ['ACTIVE_DISC_PRESS', 'KNIFE_COMBINE', { active: 'disc' }, 'cut #28313b'],
])('%s marks its lines right where they were drawn, on thick material too', async (type, mode, heads, medium) => {
  const { machine, device } = await connect()
  device.fit(heads)
  device.thickness = 10
  const values = { ...model.elements[type], cutValue: 1100 }
  const form = { material: 7, thickness: 10 }
  const [first, second] = [60, 100].map((x) => squareDesign(model, { mode, form, x, y: 40, type, values }))
  const page = { ...first, items: [...first.items, ...second.items.map((item) => ({ ...item, id: 'second' }))] }
  const displays = new Map([...first.displays, ['second', second.displays.get('square')!] as const])
  await sendDesign(machine, { ...page, displays })
  await until(machine, 'BEFORE_START')
  device.pressStart()
  await until(machine, 'FINISH_PROCESS')
  expect(device.picture.media).toEqual([medium])
  const outlines = [squareOutline(60, 40), squareOutline(100, 40)]
  expect(compareLines(markedOn(device.picture), outlines)).toEqual({ stray: 0, missing: 0 })
  expect(device.complaints).toEqual([])
})

test('a page is held to what all of its tools reach, and to what the machine takes as one job', async () => {
  const { machine } = await connect()
  const page = squareDesign(model, { mode: 'FREE_COMBINATION', x: 1, y: 40, type: 'ACTIVE_KNIFE_CUT' })
  await expect(prepareJob(machine, page, 'burn', forever)).rejects.toThrow('boundary')
  // Own pens share no run with others.
  const pens = Array.from({ length: 16 }, (_, i) => {
    const values = { ...model.elements.BRUSH_PAINTING_LINE, processHead: 'BRUSH', brush: `pen ${i}`, brushValue: 20 }
    return squareDesign(model, { mode: 'FREE_COMBINATION', x: 60, y: 40, type: 'BRUSH_PAINTING_LINE', values })
  })
  const many = {
    ...pens[0],
    items: pens.flatMap(({ items }, i) => items.map((item) => ({ ...item, id: `${i}` }))),
    displays: new Map(pens.flatMap(({ displays }, i) => [...displays.values()].map((entry) => [`${i}`, entry]))),
  }
  await expect(prepareJob(machine, many, 'burn', forever)).rejects.toThrow('maxTask')
})

test.each([
  ['directly', true],
  ['as a job of a tool of its own', false],
])(
  'a frame, taken %s, is shown again and again until it is ended, and leaves no job behind',
  async (_, takesFrames) => {
    const { machine, device } = await connect(100)
    device.takesFrames = takesFrames
    const rounds: unknown[] = []
    device.on('word', (word) => {
      if (word.includes('WORK_STARTED')) {
        rounds.push(device.outline)
      }
    })
    await traceFrame(machine, design(60, 40), frameSettings(machine), forever)
    await expect.poll(() => rounds.length).toBeGreaterThan(2)
    expect(rounds[2]).toEqual([squareOutline(60, 40)])
    expect(machine.info.status).toBe('FRAME_WORKING')
    expect(machine.info.hasFrameTip).toBe(true)
    // The laser stays dark: the red cross shows it.
    expect(await machine.app.files.readText('task/frame/border.txt')).not.toMatch(/S[1-9]/)
    await machine.driver!.stop()
    expect(machine.info.status).toBe('IDLE')
    expect(device.state).toBe('idle')
    await sendDesign(machine, design(60, 40))
    await until(machine, 'BEFORE_START')
    await machine.driver!.stop()
    await until(machine, 'CANCEL_PROCESS')
  },
)

test('frames and jobs on a cylinder wait for a head that the user has just moved', async () => {
  const { machine, device } = await connect(1)
  device.attachment = 'roller'
  device.setPart('riser', true)
  device.setPart('board', false)
  await expect.poll(() => machine.info.hasBaseBoard).toBe(false)
  await machine.driver!.jog('y', 40)
  const page = squareDesign(model, { mode: 'LASER_CYLINDER', form: IN_FOCUS, x: 60, y: 60 })
  await traceFrame(machine, page, frameSettings(machine), forever)
  expect(machine.info.place).toEqual({ x: 0, y: 40 })
  expect(device.outline[0].slice(0, 2)).toEqual([60, 60])
  await machine.driver!.stop()
  const homing = machine.driver!.goHome()
  await traceFrame(machine, page, frameSettings(machine), forever)
  await homing
  expect(machine.info.place).toEqual({ x: 0, y: 0 })
  await machine.driver!.stop()
  await machine.driver!.jog('y', 60)
  await passChecks(machine, model.checks.send, { page })
  expect(machine.info.place!.y).toBe(60)
})

test('after a frame that has left the ink head open, its user is told once that it dries', async () => {
  const { machine, device, told } = await connect(1)
  const frame = async () => {
    await traceFrame(machine, design(60, 40), frameSettings(machine), forever)
    await until(machine, 'FRAME_WORKING')
    await machine.driver!.stop()
  }
  await frame()
  device.fit({ active: 'printer' })
  await expect.poll(() => machine.info.active).toBe(HEAD_CODE.PRINTER)
  await frame()
  await frame()
  expect(told.filter((key) => key === 'device.nl2.nozzles_open')).toHaveLength(1)
})

test('a machine at work that is silent about its tool and refuses a setting is connected, and can be stopped', async () => {
  const { machine, device } = await connect(1, (device) => {
    device.fit({ active: 'knife' })
    device.tellsTool = false
    delete device.settings.beepEnable
    device.storeTasks([{ tool: 'Knife_Driving', open: () => new TextProgram('G90\nG0 X200 F60\n') }], '')
    device.pressStart()
  })
  expect(machine.info).toMatchObject({ status: 'START_PROCESS', isCovered: true, airassistCut: 100 })
  await machine.driver!.stop()
  expect(device.state).toBe('idle')
})

test('what the chuck holds is framed only when its girth is known', async () => {
  const { machine } = await connect()
  const page = { mode: 'LASER_CYLINDER', form: { focalLen: 30, rotaryAttachmentType: 'catch' } }
  const framing = traceFrame(machine, squareDesign(model, { ...page, x: 60, y: 60 }), frameSettings(machine), forever)
  await expect(framing).rejects.toThrow('rotateMultiple')
})

test.each<[string, (device: Awaited<ReturnType<typeof connect>>['device']) => void, string]>([
  ['an open lid', (device) => device.setPart('lid', false), 'device.nl2.first_close_gap'],
  ['no safety key', (device) => device.setPart('key', false), 'device.nl2.use_usb_key'],
  ['no base board', (device) => device.setPart('board', false), 'device.nl2.border_heighten_tip'],
  ['no exhaust fan', (device) => device.setPart('fan', false), 'device.nl2.smoking_no_install'],
  ['an open lever', (device) => device.lockHead(false), 'device.nl2.driving_unlock'],
  ['a knife in place of the laser', (device) => device.fit({ active: 'knife' }), 'device.nl2.not_valid_head'],
  ['no head', (device) => device.fit({ active: 'none' }), 'device.nl2.no_install_header'],
])('with %s nothing is sent, and the user is told why', async (_, change, reason) => {
  const { machine, device, told } = await connect()
  change(device)
  const run = { programs: [{ name: '', elements: [] }] }
  await expect.poll(() => passChecks(machine, model.checks.send, { run }).catch(() => told.at(-1))).toBe(reason)
})

test('a picture is printed where it was put, and nowhere else', async () => {
  const { machine, device } = await connect()
  device.fit({ active: 'printer' })
  const RED = [255, 0, 0, 255]
  const BLUE = [0, 0, 255, 255]
  const pixels = Uint8Array.from({ length: 100 * 100 * 4 }, (_, i) => ((i >> 2) % 100 < 50 ? RED : BLUE)[i & 3])
  const imgData = await sharp(pixels, { raw: { width: 100, height: 100, channels: 4 } })
    .png()
    .toBuffer()
  const customize = { ...model.elements.INK_PRINT, colorDensity: 100, saturation: 100 }
  const form: Nl3Form = { ...model.forms.INK_PRINT, focalLen: 24 }
  await sendDesign(machine, {
    mode: 'INK_PRINT',
    form,
    layerOrder: [],
    items: [{ id: 'a', type: 'BITMAP', x: 40, y: 60, width: 10, height: 10, imgData }],
    displays: new Map([
      [
        'a',
        { processingType: 'INK_PRINT', data: { INK_PRINT: { materialType: 'customize', parameter: { customize } } } },
      ],
    ]),
  })
  await until(machine, 'BEFORE_START')
  device.pressStart()
  await until(machine, 'FINISH_PROCESS')
  // In tenths of a millimetre.
  const colourAt = (left: number, top: number) =>
    [...device.picture.readColours({ left, top, right: left + 1, bottom: top + 1 })].join()
  const white = '255,255,255'
  const red = '255,0,0'
  const blue = '0,0,255'
  const across = [399, 400, 447, 452, 499, 500].map((at) => colourAt(at, 650))
  const down = [599, 600, 699, 700].map((at) => colourAt(420, at))
  expect(across).toEqual([white, red, red, blue, blue, white])
  expect(down).toEqual([white, red, red, white])
  // There its nozzles are covered.
  expect(device.position).toEqual({ x: 5, y: 290 })
  expect(device.complaints).toEqual([])
})
