import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, describe, expect, it } from 'vitest'
import { correctBedPhoto } from '../../host/kit/cameras/correct'
import { compareLines, markedOn } from '../motion/compare'
import { type FlatbedDevice, type FlatbedDeviceOptions, startFlatbedDevice } from './flatbed-device'

let device: FlatbedDevice
afterEach(() => device.close())

async function start(options: Partial<FlatbedDeviceOptions> = {}) {
  const ports = { http: 0, socket: 0, camera: 0, firmware: 0, panel: 0 }
  device = await startFlatbedDevice({ model: 'NL1', timeFactor: Infinity, ports, ...options })
  const words: string[] = []
  device.machine.on('word', (word) => words.push(word))
  return words
}

const request = (path: string, body?: string, port: 'http' | 'camera' = 'http') =>
  fetch(`http://127.0.0.1:${device.ports[port]}${path}`, body === undefined ? {} : { method: 'POST', body })
const ask = async (path: string, body?: string) => (await request(path, body)).json() as any

const ok = { result: 'ok' }
const JOB = '/cnc/data?action=upload&id=-1&taskId=t1'
const PROGRAM = '/cnc/data?action=upload&id=-1&zip=false'
const HEAD = '# nl1 HEAD\nM140 S0\nG0 X0 Y0\nM4 S0\nM19 S1\nG0 F9600\n'
const TAIL = 'G90\nG0 S0\nG0 U0\nM3 S0\nG0 F10000\nG1 F10000\nM6 P1\n'
const exact = { stray: 0, missing: 0 }

const square = (x: number, y: number, power = 500) =>
  `M3 S1\nG0 X${x} Y${y}\nG1 X${x + 10} S${power} F60000\nG1 Y${y + 10}\nG1 X${x}\nG1 Y${y}\nG1 S0\n`
const outline = (x: number, y: number) => [[x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]]

async function burn(program: string, path = device.machine.modelName === 'NL1' ? JOB : PROGRAM) {
  expect(await ask(path, program)).toEqual(ok)
  device.machine.pressStart()
  await expect.poll(() => device.machine.state).toBe('idle')
  return markedOn(device.machine.picture)
}

describe('jobs', () => {
  it('wait for the button, and tell how far they are', async () => {
    const words = await start()
    expect(compareLines(await burn(`${HEAD}G0 Z-14\n${square(20, 30)}${TAIL}`), outline(20, 30))).toEqual(exact)
    expect(device.machine.complaints).toEqual([])
    expect(words).toEqual(['taskId:t1', 'P_ONLINE_READY_WORK', 'P_WORKING', 'P_FINISH'])
    expect(await ask('/cnc/data?query=progress', '')).toMatchObject({ progress: 100 })
    expect(await ask('/cnc/status')).toEqual({ STATUS: 'P_IDLE', taskId: 't1' })
  })

  const rows = (factor: number, offset: number) =>
    `# transform=${JSON.stringify([
      { originalKey: 'P1', targetKey: 'U', factor, offset },
      { originalKey: 'P2', targetKey: 'X', factor: Math.sign(factor), offset: 0 },
    ])}\n`

  it.each([
    ['NL1', `${rows(1, 120)}G0 Y180 Z14\nG0 X40 U10\nG1 X60 S500 F6000\nG1 U30\n`, [40, 170, 60, 170, 60, 150]],
    ['NL1', `${rows(2, 120)}G0 Y180 Z14\nG0 X40 U20\nG1 X60 S500 F6000\nG1 U60\n`, [40, 170, 60, 170, 60, 150]],
    ['HW1', `${rows(-1, 100)}G0 Y-190 Z18\nG0 X-40 U-30\nG1 X-60 S500 F6000\nG1 U-50\n`, [40, 160, 60, 160, 60, 140]],
  ] as const)('lie round a cylinder where the turned photo shows them: %s', async (model, program, line) => {
    await start({ model })
    expect(compareLines(await burn(`G0 X0 Y0\nM4 S0\n${program}${TAIL}`), [[...line]])).toEqual(exact)
    expect(device.machine.complaints).toEqual([])
  })

  it('burn pale and wide out of focus', async () => {
    await start({ model: 'HW1' })
    device.machine.thickness = 8
    await burn(`G0 X-20 Y-20 Z12.5\nG1 X-40 S1000\nG0 Y-60\nG0 Z18\nG1 X-20\nG1 S0\n${TAIL}`)
    const { complaints, picture } = device.machine
    expect(complaints).toEqual(['burns out of focus'])
    expect([20, 20.2, 60, 60.2].map((y) => picture.at(30, y))).toEqual([251, 0, 100, 100])
  })
})

it('cuts beside the head, the deeper the stronger, by the base that was set last', async () => {
  await start()
  await ask('/setprintToolType?type=Knife', '')
  const { machine } = device
  const cell = (v: number, y: number) => `G0 X-230.0 Y-${y}\nG0 V${v}\nG91 X-10.0\nG0 V-5\nG91 X-2.5\n`
  const strengths = async () => {
    machine.picture.clear()
    await burn(`M140 S0\nG0 V-5.0\nM3 S0\nG90\n${cell(-1.9, 20)}${cell(0, 30)}${cell(3, 40)}M6\n`, PROGRAM)
    return [20.5, 30.5, 40.5].map((y) => machine.picture.at(255, y))
  }
  expect(await strengths()).toEqual([0, 128, 255])
  expect(machine.picture.bounds()).toMatchObject({ left: 2510, right: 2610 })
  await ask('/cnc/cmd?cmd=M105V19.6')
  expect(await strengths()).toEqual([64, 255, 255])
  expect(machine.complaints).toEqual([])
})

it('shows a frame at once and leaves no marks; what has another head waits', async () => {
  const words = await start()
  const frame = HEAD + square(20, 30, 30) + TAIL
  expect(await ask(PROGRAM, frame)).toEqual(ok)
  await expect.poll(() => words).toEqual(['P_WORKING', 'P_FINISH'])
  expect(device.machine.picture.bounds()).toBeNull()
  device.machine.timeFactor = 0.01
  await ask(PROGRAM, frame)
  await expect.poll(() => device.machine.outline).toEqual(outline(20, 30))
  expect(await ask(JOB, frame)).toEqual({ result: 'fail' })
  await ask('/cnc/data?action=stop')
  expect(words.slice(2)).toEqual(['P_WORKING', 'Wx06', 'P_FINISH', 'P_IDLE'])
  await ask(PROGRAM, 'M140 S0\nM6\n')
  expect(device.machine.state).toBe('ready')
})

it('pauses when the lid is opened, drops what waits, and ends a job with an alarm', async () => {
  const words = await start({ model: 'HW1', timeFactor: 1 })
  const { machine } = device
  const job = `G0 X0 Y0 Z18\nG1 X-100 S500 F60\nG1 S0\n${TAIL}`
  const stopped = ['Wx06', 'P_FINISH', 'P_IDLE']
  const upload = '/cnc/data?action=upload&zip=false&id=-1'
  await ask(upload, job)
  machine.moveLid(true)
  machine.moveLid(false)
  expect(words.splice(0)).toEqual(['P_ONLINE_READY_WORK', 'Wx01', ...stopped, 'Wx02'])
  await ask(upload, job)
  machine.pressStart()
  machine.moveLid(true)
  machine.pressStart()
  expect(await ask('/cnc/status')).toMatchObject({ STATUS: 'P_HUNG' })
  machine.moveLid(false)
  machine.pressStart()
  machine.raise('Wx13')
  expect(machine.state).toBe('working')
  machine.raise('Qx16')
  expect(machine.state).toBe('idle')
  const life = ['P_WORKING', 'Wx01', 'P_HUNG', 'Wx02', 'P_WORKING', 'Wx13', 'Qx16']
  expect(words).toEqual(['P_ONLINE_READY_WORK', ...life])
})

it.each([
  ['NL1', 1600, 1200, (x: number, y: number) => [4 * x, 4 * y]],
  ['HW1', 1960, 1160, (x: number, y: number) => [4 * (490 - x), 4 * (290 - y)]],
] as const)(
  'shows its bed to the camera of %s where the corrected photo has it',
  async (model, width, height, seen) => {
    await start({ model })
    const { machine } = device
    machine.thickness = 12
    // On a tag that reaches from 60 to 150 mm.
    for (let x = 79_700; x <= 80_300; x += 100) machine.picture.of('beam').burnLine(x, 50_000, x, 90_000, 1000)
    const folder = mkdtempSync(join(tmpdir(), 'lathmere-flatbed-'))
    try {
      const photo = join(folder, 'photo.jpg')
      const target = join(folder, 'bed.png')
      writeFileSync(photo, Buffer.from(await (await request('/snap?stream=0', undefined, 'camera')).arrayBuffer()))
      const grid = await (await request('/file?action=download&filename=points.json')).text()
      const lens = model === 'HW1' ? { column: 25.5, row: 15.5 } : {}
      await correctBedPhoto({ photo, target, grid, thickness: 12, size: { width, height }, ...lens })
      const { data, info } = await sharp(target).greyscale().raw().toBuffer({ resolveWithObject: true })
      const shade = (x: number) => {
        const [column, row] = seen(x, 70)
        return data[(row * width + Math.round(column)) * info.channels]
      }
      const edges = [59.5, 60.5, 79.2, 80, 80.8, 149.5, 150.5].map((x) => Math.round(shade(x) / 60))
      expect(edges).toEqual([2, 4, 4, 0, 4, 4, 2])
    } finally {
      rmSync(folder, { recursive: true })
    }
  },
)

it('measures what lies there, and where the top of a cylinder is', async () => {
  await start()
  const measure = async () => (await request('/camera?focus=0,0,0,0', undefined, 'camera')).json()
  device.machine.lay('cylinder')
  device.machine.thickness = -4.5
  expect(await measure()).toEqual({ measure: -4.5, y: 120 })
  device.machine.canMeasure = false
  expect(await measure()).toEqual({ measure: 'failed' })
})
