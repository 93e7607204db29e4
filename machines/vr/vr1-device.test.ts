/*
 * Drives a whole device over HTTP, and by the buttons and sensors of its machine, then compares
 * the reports, the complaints and the burnt lines. Each test calls start first, which fills the
 * shared device that the other helpers use and that is closed after the test. Jobs run without
 * delay unless a test sets the time factor to 1 to act in the middle of one.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { compareLines, markedOn } from '../motion/compare'
import { BEAM } from '../motion/marks'
import { INFRARED } from './family'
import { startVr1Device, type Vr1Device, type Vr1DeviceOptions } from './vr1-device'

let device: Vr1Device
afterEach(() => device.close())

/** Answers what the machine reports, in short. */
async function start(options: Partial<Vr1DeviceOptions> = {}) {
  // Port 0 has the system pick a free port, which is why ask looks up the real one in
  // device.ports.
  const ports = { http: 0, socket: 0, firmware: 0, panel: 0 }
  device = await startVr1Device({ model: 'VR1', timeFactor: Infinity, ports, ...options })
  // Fills up while the test runs. Only words sent after the start are in it; the module is left
  // out for STATUS_CONTROLLER, and an info that is an object, like the height of LASER_HEAD, is
  // dropped.
  const reports: string[] = []
  device.machine.on('word', (word) => {
    const { module, type, info } = JSON.parse(word)
    reports.push(
      [module === 'STATUS_CONTROLLER' ? [] : module, type, typeof info === 'string' ? info : []]
        .flat()
        .join(' ')
        .trim(),
    )
  })
  return reports
}

/**
 * Sends a GET without a body and a POST with one, even if that is empty text. Any code but 0
 * becomes "refused".
 */
async function ask(path: string, body?: string | object) {
  const init =
    body === undefined ? {} : { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) }
  const reply = await fetch(`http://127.0.0.1:${device.ports.http}${path}`, init)
  const { code, data } = (await reply.json()) as any
  return code === 0 ? data : 'refused'
}

const HEAD = 'G0 F180000\nM4 S0\nG1 F180000\n'
const TAIL = 'G90\nG0 S0\nG0 F180000\nG1 F180000\nM6 P1\n'
const JOB = '/processing/upload?gcodeType=processing&fileType=txt&taskId=t1'
const FRAME = '/processing/upload?gcodeType=frame&fileType=txt&autoStart=1&loopPrint=1'
const ROTARY = `${HEAD}G0 X0 Y0\nM535U0.59917\nG100\n`
const EXTENDER = 'M535U1\nM110U1\nM111S3\nG100\n'

/**
 * A closed square with sides of 10 mm; S500 holds for all four sides until S0 ends it. The corner
 * where it starts comes twice in the outline too.
 */
const square = (x: number, y = 20) =>
  `G0 X${x} Y${y}\nG1 X${x + 10} S500 F60000\nG1 Y${y + 10}\nG1 X${x}\nG1 Y${y}\nG1 S0\n`
const outline = (x: number, y = 20) => [[x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]]
const exact = { stray: 0, missing: 0 }

const configure = (kv: object) => ask('/config/set', { alias: 'config', type: 'user', kv })

async function burn(program: string, height = program.includes(EXTENDER) ? 82.6 : 23.5) {
  // Set directly, as moveHeight would want a homed axis. It has to happen before the job starts,
  // because createInterpreter takes the Z of the program from it.
  device.machine.height.place = height
  expect(await ask(JOB, program)).toEqual({})
  device.machine.pressStart()
  await expect.poll(() => device.machine.state).toBe('idle')
}

describe('jobs', () => {
  it('wait for the button, and burn with both sources', async () => {
    const reports = await start()
    // Makes the job heat first. Without it the source counts as cold, and G22 would add a
    // complaint.
    await configure({ needPreheat: true })
    await burn(`${HEAD}G0 X0 Y0\nG21\nG90\n${square(10)}G22\n${square(50)}${TAIL}`)
    expect(device.machine.complaints).toEqual([])
    const life = ['WORK_PREPARED', 'HEAT_STARTED', 'WORK_STARTED', 'WORK_FINISHED'].map((word) => `${word} working`)
    expect(reports).toEqual(['MODE_CHANGE', ...life])
    const { picture } = device.machine
    expect(compareLines(markedOn(picture.of(BEAM)), outline(10))).toEqual(exact)
    expect(compareLines(markedOn(picture.of(INFRARED)), outline(50))).toEqual(exact)
  })

  // U runs against the axis it replaces: U-200 to U-190 lands at Y 190 to 200, since a round piece
  // takes the absolute value, and U-310 to U-300 lands at X 300 to 310, since the extender turns
  // the sign.
  it.each([
    ['round a piece', `${ROTARY}G0 Y57.5\n${square(10, -200).replaceAll('Y', 'U')}G0 U0\nG101\n`, outline(10, 190)],
    [
      'over the extender',
      `${HEAD}G0 X0 Y0\n${EXTENDER}G0 X57.5\n${square(-310).replaceAll('X', 'U')}G101\n`,
      outline(300),
    ],
  ])('burn %s', async (_, program, lines) => {
    await start()
    await burn(program + TAIL)
    // Focus is no matter round a piece, since G100 drops the height for the bed; over the extender
    // the beam is sharp at 82.6, where burn puts the head.
    expect(device.machine.complaints).toEqual([])
    expect(compareLines(markedOn(device.machine.picture), lines)).toEqual(exact)
  })

  // Each program breaks one rule and must bring exactly one complaint. The first never moves Y to
  // 57.5, the third never asks for heating, and the last has its head at 30, which is 6.5 mm from
  // the sharp 23.5 where 1 mm already blurs.
  it.each([
    ['beside the top of a piece', `${ROTARY}G0 X10 U-10\nG1 X20 S500\nG1 S0\n`, /beside the top/],
    ['round a piece of unknown size', `${HEAD}G100\n`, /without its scale/],
    ['with a cold source', `${HEAD}G22\n${square(10)}`, /cold infrared/],
    ['out of focus', HEAD + square(10), /out of focus/, 30],
  ])('are complained about when they burn %s', async (_, program, complaint, height?: number) => {
    await start()
    await burn(program + TAIL, height)
    expect(device.machine.complaints).toEqual([expect.stringMatching(complaint)])
  })
})

describe('frames', () => {
  // M114 S1 makes the program only point, so that no mark is left in the picture.
  const frame = (x: number) => `${HEAD}M114 S1\nG21\nG90\n${square(x)}${TAIL}`

  it('are traced until they are stopped, whatever outline comes, and leave a waiting job alone', async () => {
    const reports = await start()
    await ask(JOB, `${HEAD}${square(10)}${TAIL}`)
    await ask(FRAME, frame(10))
    expect(await ask('/cnc/status')).toEqual({ mode: 'Work', subMode: 'working', des: 'frame' })
    expect(await ask('/processing/replace?fileType=txt&loopPrint=1', frame(40))).toEqual({})
    expect(device.machine.outline).toEqual(outline(40))
    expect(await ask(JOB, square(10))).toBe('refused')
    await ask('/processing/stop')
    // The frame is still stored, but its kind is told only while framing or idle, and settle has
    // put the machine back to "ready" for the waiting job.
    expect(await ask('/cnc/status')).toEqual({ mode: 'Work', subMode: 'workReady', des: '' })
    // The first two reports belong to the upload of the job. Replacing the outline adds none.
    expect(reports.slice(2)).toEqual(['WORK_STARTED framing', 'WORK_STOPED framing'])
    expect(device.machine.picture.bounds()).toBeNull()
  })

  it('are only kept when they come with a job, and end by themselves when they are not repeated', async () => {
    const reports = await start()
    // With "operate=upload" the frame is stored but not run, so the machine stays idle and only
    // names its kind.
    expect(await ask(`${FRAME}&operate=upload`, frame(10))).toEqual({})
    expect(await ask('/cnc/status')).toEqual({ mode: 'P_IDLE', subMode: '', des: 'frame' })
    expect(await ask(FRAME.replace('loopPrint=1', 'loopPrint=0'), frame(10))).toEqual({})
    await expect.poll(() => reports).toEqual(['WORK_STARTED framing', 'WORK_FINISHED framing'])
    expect(await ask(FRAME, '')).toBe('refused')
  })

  // The settings of U are gathered and applied anew at each word, so the order of G100 and M110
  // makes no difference.
  it.each([
    ['after the extender is named', EXTENDER],
    ['before', 'M535U1\nG100\nM110U1\nM111S3\n'],
  ])('lie right over the extender, with U switched on %s', async (_, extender) => {
    await start()
    // Over the extender the head counts from the middle, so X357.5 lies at 357.5 - 57.5 = 300,
    // also after G101 has switched U off.
    const program = `${HEAD}M114 S1\n${extender}M105A0B-3\nG0 U-300\nG101\nG21\nG90\n${square(357.5)}${TAIL}`
    await ask(FRAME.replace('=frame', '=frameExt') + '&uMoveSpeed=1200', program)
    expect(device.machine.outline).toEqual(outline(300))
    await expect.poll(() => device.machine.bed).toEqual({ width: 400, height: 115 })
    // The query gives millimetres a minute: 1200 / 60 = 20 a second.
    expect(device.machine.frame?.platformSpeed).toBe(20)
  })
})

describe('buttons and sensors', () => {
  // 100 mm at 60 mm a minute take 100 seconds, so the job is still running whenever the test acts
  // on it.
  const long = `${HEAD}G0 X0 Y0\nG1 X100 S500 F60\nG1 S0\n${TAIL}`

  it('hold a job while the lid is open or the key is out, and end it when the machine is pushed', async () => {
    const reports = await start({ timeFactor: 1 })
    const { machine } = device
    await ask(JOB, long)
    machine.moveLid(true)
    machine.pressStart()
    expect(machine.state).toBe('ready')
    // This is enough on a VR1; a model with a pedal also has gapCheckWithKey, which keeps an open
    // lid from starting a job.
    await configure({ gapCheck: false })
    machine.pressStart()
    machine.turnKey(false)
    // Has no effect: without the key the paused job may not go on.
    machine.pressStart()
    expect(await ask('/cnc/status')).toMatchObject({ mode: 'Work', subMode: 'workPause' })
    machine.turnKey(true)
    machine.pressStart()
    await configure({ workingMode: 'HANDLE' })
    // Ignored, since only the NORMAL mode warns about movement; the same push ends the job below.
    machine.push()
    expect(machine.state).toBe('working')
    await configure({ workingMode: 'NORMAL' })
    machine.push()
    expect(machine.state).toBe('idle')
    const life = ['WORK_STARTED', 'WORK_PAUSED', 'WORK_STARTED', 'WORK_STOPED'].map((word) => `${word} working`)
    expect(reports.slice(2)).toEqual([
      'GAP OPEN',
      life[0],
      'MACHINE_LOCK OPEN',
      life[1],
      'MACHINE_LOCK CLOSE',
      life[2],
      'GYRO_SENSOR MACHINE_TILTED',
      life[3],
    ])
  })

  it('tell apart the foot and the hand, and let neither start with an open lid unless that is allowed', async () => {
    const reports = await start({ model: 'QX405', timeFactor: 1 })
    const { machine } = device
    await configure({ gapCheck: false })
    await ask(JOB, long)
    machine.moveLid(true)
    machine.pressPedal()
    expect(machine.state).toBe('ready')
    // The press is reported even though it starts nothing.
    expect(reports.at(-1)).toBe('BUTTON SHOERT_PRESS 5')
    await configure({ gapCheckWithKey: false })
    machine.pressStart()
    expect(machine.state).toBe('working')
    expect(reports).toContain('BUTTON SHOERT_PRESS 1')
  })
})

it('moves the head to a height when it knows where the head is, and answers when it is there', async () => {
  const reports = await start()
  const goTo = (more: object) => ask('/focus/control', { action: 'goTo', stopFirst: 1, F: 300, ...more })
  // The axis has not been homed and the request doesn't allow it to be. With autoHome it homes
  // first and then goes to 30.
  expect(await goTo({ z: 30 })).toBe('refused')
  expect(await ask('/focus/control', { action: 'has_homed' })).toEqual({ state: false })
  expect(await goTo({ z: 30, autoHome: 1 })).toEqual({})
  expect(await ask('/focus/control', { action: 'coord' })).toEqual({ value: 30 })
  expect(reports).toEqual(['AXIS_HOME_STARTED', 'AXIS_HOME_FINISHED', 'LASER_HEAD MODE_CHANGE'])
  expect(await goTo({ z: 500 })).toBe('refused')
})

it('keeps delays for each laser and gives them back as they were built', async () => {
  await start()
  const change = (request: object) => ask('/peripheral/motion_control', request)
  const read = async () =>
    (await change({ action: 'infoGet', data: ['red', 'blue'].map((type) => ({ type, params: ['cornerDelay'] })) })).map(
      ({ para }: any) => para.cornerDelay,
    )
  // Remembers the built-in value instead of spelling it out; both sources start with the same one.
  const [built] = await read()
  await change({ action: 'infoSet', data: [{ type: 'red', params: { cornerDelay: 99 } }] })
  expect(await read()).toEqual([99, built])
  await change({ action: 'reset', data: [{ type: 'red' }] })
  expect(await read()).toEqual([built, built])
})
