/*
 * Runs whole jobs and single requests against a started device, and checks the burnt picture, the
 * complaints and the reported words. Each test calls start first, which fills the shared device;
 * ask then speaks to it over HTTP, while lid, key and button are worked on device.machine
 * directly. The time factor decides whether a job is over at once or still runs while the test
 * interferes.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { compareLines, markedOn } from '../motion/compare'
import { type HwDevice, type HwDeviceOptions, startHwDevice } from './hw-device'

let device: HwDevice
// Runs after every test, so each must have started a device; a second start within one test would
// leave the first open.
afterEach(() => device.close())

/** Answers what the machine reports, in short. */
async function start(options: Partial<HwDeviceOptions> = {}) {
  // Port 0 lets the system pick a free one; request reads the real numbers from device.ports.
  const ports = { http: 0, socket: 0, camera: 0, firmware: 0, panel: 0 }
  device = await startHwDevice({ model: 'HW2', timeFactor: Infinity, ports, ...options })
  const reports: string[] = []
  // A STATUS_CONTROLLER word loses its module, an info with a taskId shrinks to that, and the
  // blank before an empty info is trimmed, which leaves GAP OPEN.
  device.machine.on('word', (word) => {
    const { module, type, info } = JSON.parse(word)
    reports.push([module, type, info.taskId ?? info].join(' ').replace('STATUS_CONTROLLER ', '').trim())
  })
  return reports
}

const request = (path: string, body?: string | object, port: 'http' | 'camera' = 'http') =>
  fetch(
    `http://127.0.0.1:${device.ports[port]}${path}`,
    body === undefined ? {} : { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) },
  )
async function ask(path: string, body?: string | object) {
  const { code, data } = (await (await request(path, body)).json()) as any
  return code === 0 ? data : 'refused'
}

const JOB = '/processing/upload?gcodeType=processing&fileType=txt&taskId=t1'
/**
 * M4 enables the beam while its power is still 0; a square sent without this part leaves no marks.
 */
const HEAD = 'G90\nG0 F3000\n# HW2 HEAD\nG0 F9600\nG0 X0 Y0\nM4 S0\nG1 F1000\nM19 S1\nM18 S0\n'
const TAIL = '# END\nG90\nG0 S0\nM3 S0\nG0 Z0\nG0 X0 Y0\nG0 U0\nG0 F10000\nG1 F10000\nG4 P0.1\nM109 S0\nM6 P1\n'
const exact = { stray: 0, missing: 0 }

const square = (x: number, y: number) =>
  `G0 X${x} Y${y}\nG1 X${x + 10} S500 F60000\nG1 Y${y + 10}\nG1 X${x}\nG1 Y${y}\nG1 S0\n`
const outline = (x: number, y: number) => [[x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]]

/** The head sinks once it is over its first line. */
const lowered = (lines: string, height = 22) => lines.replace('G1 X', `G0 Z${height}\nG1 X`)

async function burn(program: string) {
  expect(await ask(JOB, program)).toEqual({})
  device.machine.pressStart()
  await expect.poll(() => device.machine.state).toBe('idle')
  return markedOn(device.machine.picture)
}

describe('jobs', () => {
  it('wait for the button, and lie where they were sent', async () => {
    const reports = await start()
    expect(compareLines(await burn(HEAD + lowered(square(150, 50)) + TAIL), outline(150, 50))).toEqual(exact)
    expect(device.machine.complaints).toEqual([])
    expect(reports).toEqual(['MODE_CHANGE t1', ...['PREPARED', 'STARTED', 'FINISHED'].map((w) => `WORK_${w} working`)])
    expect(await ask('/processing/print_type')).toEqual({ mode: 'P_WORK_DONE', subMode: '' })
  })

  // Scales the turns: U10 and U25 from Y132 become 8 and 20 mm, which puts the marks at 140 and
  // 152.
  const taper = '# transform=[{"targetKey":"X","factor":1},{"targetKey":"U","factor":1.25}]'

  // Each row ends with the Y range expected of its U moves. The roller's U-24.9655 from Y125 lands
  // 25 mm lower, at 100; the feeder's U-302 from Y192 lands 100 mm higher, at 292.
  it.each([
    ['round a piece', 'roller', 'G0 Y125\nG0 X150 U-24.9655\nG1 X160 S500\nG1 U-34.9517\n', [100, 90]],
    ['on a sheet', 'feeder', 'G0 Y192\nG0 X150 U-302\nG1 X160 S500\nG1 U-332.2\n', [292, 302]],
    ['on a measured piece', 'chuck', `M104 X0\n${taper}\nG0 Y132\nG0 X150 U10\nG1 X160 S500\nG1 U25\n`, [140, 152]],
  ] as const)('lie %s that a %s moves', async (_, attachment, program, [y, toY]) => {
    await start()
    const { machine } = device
    // Comes first, because lay sets the attachment and the top anew.
    machine.lay(attachment === 'feeder' ? 'sheet' : 'cylinder')
    machine.attachment = attachment
    machine.top = 3
    const marked = await burn(`${HEAD}G1 F6000\n${lowered(program)}G1 S0\n${TAIL}`)
    expect(compareLines(marked, [[150, y, 160, y, 160, toY]])).toEqual(exact)
    expect(machine.complaints).toEqual([])
  })

  // The last value is 0 for a bare picture and 1 for a marked one. Height 19 is 3 mm off the 22 at
  // which other jobs burn without complaint, beyond the 2 mm allowed; a square from 605 reaches
  // 615 on a bed 610 wide.
  it.each([
    ['a beam that is not enabled, and no end', lowered(square(150, 50)), ['has no end'], 0],
    ['an axis with nothing on it', `${HEAD}G0 U20\n${TAIL}`, ['turns an axis on which nothing is'], 0],
    ['a head too high', HEAD + lowered(square(150, 50), 19) + TAIL, ['burns more than 2 mm out of focus'], 1],
    [
      'a head that sinks too early',
      `${HEAD}G0 Z22\n${square(150, 50)}${TAIL}`,
      ['travels to its first mark with the head down'],
      0,
    ],
    ['a place beside the bed', HEAD + lowered(square(605, 50)) + TAIL, ['fires outside the work area at 615, 50'], 0],
  ])('are complained about: %s', async (_, program, complaints, marks) => {
    await start()
    expect(Math.sign((await burn(program)).cells.length)).toBe(marks)
    expect(device.machine.complaints).toEqual(complaints)
  })
})

it('is held by its lid and its key, and refuses whatever else wants its head meanwhile', async () => {
  const reports = await start({ model: 'HW3', timeFactor: 1 })
  const { machine } = device
  // At 60 mm a minute this line of 150 mm lasts 150 minutes, so the job is not over at any later
  // step.
  await ask(JOB, `${HEAD}G0 X150 Y50\nG0 Z22\nG1 X300 S500 F60\nG1 S0\n${TAIL}`)
  machine.turnKey(false)
  machine.pressStart()
  machine.turnKey(true)
  machine.pressStart()
  expect(await ask(JOB, TAIL)).toBe('refused')
  expect(await ask('/peripheral/laser_head', { action: 'go_to', x: 10, y: 10 })).toBe('refused')
  expect(await ask('/device/modeSwitch', { state: 'P_MEASURE' })).toBe('refused')
  machine.moveLid(true)
  // Adds the second complaint and leaves the job paused, since the lid is still open.
  machine.pressStart()
  expect((await ask('/device/runningStatus')).curMode).toEqual({ mode: 'Work', subMode: 'workPause' })
  machine.moveLid(false)
  machine.pressStart()
  // A warning other than a flame is only reported. The fatal fault after it also stops the job and
  // stays among the alarms, hence STOPED and IDLE at the end.
  machine.fail('WATER_FLOW.VALUE_LOW.', false)
  machine.fail('CONTROLLER.TMP_HIGH.MASTER', true)
  const working = (...words: string[]) => words.map((word) => `WORK_${word} working`)
  expect(reports).toEqual([
    'MODE_CHANGE t1',
    ...working('PREPARED'),
    'USB_KEY DISCONNECT',
    'USB_KEY CONNECT',
    ...working('STARTED'),
    'GAP OPEN',
    ...working('PAUSED'),
    'GAP CLOSE',
    ...working('STARTED'),
    'WATER_FLOW VALUE_LOW',
    'CONTROLLER TMP_HIGH MASTER',
    ...working('STOPED'),
    'IDLE',
  ])
  expect(machine.complaints).toEqual(['cannot burn without the safety key', 'cannot burn while the lid is open'])
  expect((await ask('/device/runningStatus')).curAlarmInfo.alarm).toMatchObject([{ info: 'MASTER', level: 'fatal' }])
})

it('starts from afar only behind a locked lid', async () => {
  // Slowed down so that the job still runs when its state is read at the end.
  await start({ timeFactor: 0.001 })
  const lock = (action: string) => ask('/peripheral/digital_lock', { action })
  await ask(JOB, HEAD + TAIL)
  expect(await ask('/processing/start')).toBe('refused')
  device.machine.moveLid(true)
  expect(await lock('on')).toBe('refused')
  device.machine.moveLid(false)
  expect(await lock('on')).toEqual({})
  // Does nothing behind the lock; had the lid opened, the start would be refused.
  device.machine.moveLid(true)
  expect(await ask('/processing/start')).toEqual({})
  expect(device.machine.state).toBe('working')
})

it('drives its head within its reach, tells where it is, and measures what lies under its probe', async () => {
  await start({ timeFactor: 100 })
  const { machine } = device
  const head = (order: object) => ask('/peripheral/laser_head', order)
  const measure = () => ask('/peripheral/ir_measure_distance', { action: 'get_distance', type: 'single' })
  const x = 190
  const y = 150
  machine.lay('tags')
  // Puts the probe, which sits 68.4 mm and -0.9 mm from the laser spot, over 190, 150. The wait
  // lets the head arrive before it measures.
  expect(await head({ action: 'go_to', waitTime: 30000, x: x - 68.4, y: y + 0.9, f: 9600 })).toEqual({})
  expect(await measure()).toBe('refused')
  await ask('/peripheral/ir_led', { action: 'on', index: 1 })
  expect(await measure()).toEqual({ z: 3 })
  machine.lay('hill')
  machine.top = 15
  expect((await measure()).z).toBeGreaterThan(3)
  machine.timeFactor = 1
  await head({ action: 'go_to', waitTime: 0, x: 900, y: 900 })
  const { x: passed } = await head({ action: 'get_coord', waitTime: 0 })
  expect(passed).toBeGreaterThanOrEqual(x - 68.4)
  expect(passed).toBeLessThan(620)
  machine.timeFactor = Infinity
  // The order to 900, 900 lies beyond the reach, so the drive ends at 620, 308.
  await expect.poll(() => head({ action: 'get_coord', waitTime: 0 })).toEqual({ x: 620, y: 308 })
})
