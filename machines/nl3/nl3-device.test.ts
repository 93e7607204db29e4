/*
 * Plays whole jobs on a running device: requests go in over HTTP, hands act on the machine
 * directly, and the outcome is read from its reports, complaints and picture. Each test calls
 * start first, since it fills the shared device through which ask and send reach the port; the
 * device is closed after each test. Programs are written for the place of the axes, while the
 * picture shows where a head beside them marks, so the expected places differ from those in the
 * programs.
 */
import { strToU8, zipSync } from 'fflate'
import { afterEach, expect, it } from 'vitest'
import { packDotFile } from '@/common/dot-file'
import { TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { compareLines, markedOn } from '../motion/compare'
import { type Nl3Device, startNl3Device } from './nl3-device'

let device: Nl3Device
afterEach(() => device.close())

/** Answers what the machine reports, in short, without what it tells again and again. */
async function start(timeFactor = Infinity) {
  // Port 0 lets the system pick a free one, so ask has to read the real number from the device.
  const ports = { http: 0, socket: 0, firmware: 0, panel: 0 }
  device = await startNl3Device({ timeFactor, ports })
  const reports: string[] = []
  device.machine.on('word', (word) => {
    const { module, type, info } = JSON.parse(word)
    // Places told after a move or a job are left out, and so are changes of mode from the status
    // controller. A MODE_CHANGE of the LASER_HEAD stays, because that is how a marked place is
    // told.
    const isRegular = type === 'MODE_REPORT' || (type === 'MODE_CHANGE' && module === 'STATUS_CONTROLLER')
    if (!isRegular)
      reports.push(
        [module, type, typeof info === 'string' ? info : JSON.stringify(info)]
          .join(' ')
          .replace(/STATUS_CONTROLLER |working/g, '')
          .trim(),
      )
  })
  // The list goes on filling after this returns. Tests that want a fresh start set its length to
  // 0, for a new array would get no reports.
  return reports
}

/**
 * Without a body this is a GET. Text and bytes are posted as they are, other bodies as JSON.
 */
async function ask(path: string, body?: object | string | Uint8Array<ArrayBuffer>) {
  const isBare = typeof body === 'string' || body instanceof Uint8Array
  const reply = await fetch(
    `http://127.0.0.1:${device.ports.http}${path}`,
    body === undefined ? {} : { method: 'POST', body: isBare ? body : JSON.stringify(body) },
  )
  // Any code but 0 becomes one word, so that a test can compare data and refusals in the same way.
  const { code, data } = (await reply.json()) as any
  return code === 0 ? data : 'refused'
}

/**
 * Only the first match is replaced: the head travels at Z0 and goes to its height just before it
 * first lowers, burns or prints. With height 30, "G0 X71 Y50, G1 X81" becomes "G0 X71 Y50, G0 Z30,
 * G1 X81".
 */
const program = (height: number, lines: string) =>
  `G90\nG0 Z0\nM19 S1\nM18 S0\nM4 S0\n${lines.replace(/G0 Z|G1 |M450 S5/, `G0 Z${height}\n$&`)}G0 S0\nG0 Z0\nG0 X0 Y0\nM6\n`
/** A line of 10 mm at 100, 50 of the bed, for a head that stands so far beside the axes. */
const line = (beside: number) => `G0 X${100 - beside} Y50\nG1 X${110 - beside} S500 F60000\nG1 S0\n`
/**
 * The laser works 29 mm beside the axes: they run from X71 to X81, and the burn lies from 100 to
 * 110, as in LINE.
 */
const BURNT = program(30, line(29))

type Sent = [tool: ToolType, program: string | Uint8Array]

/**
 * The program at index 0 becomes entry t_0 with the file 0.txt. The folder does not matter to the
 * machine, which looks files up by their bare names.
 */
function pack(programs: Sent[]) {
  const names = programs.map((_, index) => `t_${index}` as const)
  const entries = programs.map(([tool_type], index) => [
    names[index],
    { cycle_num: 1, tool_type, file_name: `${index}.txt` },
  ])
  // The total has to equal the length of the list, or the whole job is refused as wrongly counted.
  const description = { task_total: names.length, task_list: names, ...Object.fromEntries(entries) }
  return zipSync({
    ...Object.fromEntries(
      programs.map(([, text], index) => [`task/${index}.txt`, typeof text === 'string' ? strToU8(text) : text]),
    ),
    'task/describe.json': strToU8(JSON.stringify(description)),
  })
}
const send = (...programs: Sent[]) =>
  ask('/processing/upload?gcodeType=combine&fileType=normal&taskId=t1', pack(programs))
const exact = { stray: 0, missing: 0 }
const LINE = [[100, 50, 110, 50]]
const words = (...names: string[]) => names.map((name) => `WORK_${name}`)

it('runs the programs of a job one after the other, each with its head, at one press', async () => {
  const reports = await start()
  const { machine } = device
  machine.fit({ passive: 'pen' })
  // Fitting the pen is reported too, so the list is emptied to hold the job alone.
  reports.length = 0
  const drawn = 'G0 X130 Y70\nG0 Z25\nG1 X140 F60000\nG0 Z18\n'
  expect(await send([TOOL_TYPE.LASER, BURNT], [TOOL_TYPE.BRUSH, program(18, drawn)])).toEqual({})
  expect(await ask('/device/runningStatus')).toMatchObject({ curMode: { mode: 'Work', subMode: 'workReady' } })
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(compareLines(markedOn(machine.picture.of('beam')), LINE)).toEqual(exact)
  // The pen sits 20 mm to the other side: axes from 130 to 140 draw from 110 to 120.
  expect(compareLines(markedOn(machine.picture.of(`pen ${machine.carriage.penColour}`)), [[110, 70, 120, 70]])).toEqual(
    exact,
  )
  // One STARTED and one FINISHED stand for both programs, because the second follows without a new
  // start.
  expect(reports).toEqual(words('PREPARED', 'STARTED', 'FINISHED'))
  expect(machine.complaints).toEqual([])
  expect(await ask('/peripheral/position', { aix: 'all', datatype: 'absolute' })).toEqual({ X: 0, Y: 0, Z: 0 })
})

it('burns nothing before its laser is woken', async () => {
  await start()
  const { machine } = device
  await send([TOOL_TYPE.LASER, BURNT.replace('M19 S1', '')])
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(machine.picture.bounds()).toBeNull()
})

// The programs can be empty, since the heads are checked before any program is opened.
it.each<[heads: object, tools: ToolType[], wrong: string]>([
  [{ active: 'printer' }, ['Laser'], 'NO LASER'],
  [{ active: 'none' }, ['Knife_Driving'], 'NO KNIFE_DRIVING'],
  [{ passive: 'knife' }, ['Laser', 'Brush'], 'NO BRUSH'],
  [{ passive: 'pen', active: 'disc' }, ['Brush_Custom'], 'BRUSH_CUSTOM && KNIFE_DRIVING'],
  [{}, ['Laser', 'Knife_Driving'], 'COMBINE TOOL ERROR'],
])('with %j it refuses a job for %j', async (heads, tools, wrong) => {
  const reports = await start()
  device.machine.fit(heads)
  expect(await send(...tools.map((tool): Sent => [tool, '']))).toBe('refused')
  expect(reports.at(-1)).toBe(`LASER_HEAD VALUE_WARNNING ${wrong}`)
})

// At F60 and 100 times the real speed, 100 mm take a second. The second frame is therefore still
// under way when the third is sent, which is refused because the machine is not idle.
it('shows a frame at once, burns nothing, and can be stopped', async () => {
  const reports = await start(100)
  const { machine } = device
  const frame = (lines: string) => ask('/processing/upload?gcodeType=frame&fileType=txt&zip=false', lines)
  expect(await frame('G90\nG0 X10 Y10\nG1 X20 S500 F600\n')).toEqual({})
  await expect.poll(() => reports).toEqual(words('PREPARED', 'STARTED', 'FINISHED'))
  expect(await ask('/device/runningStatus')).toMatchObject({ curMode: { mode: 'P_IDLE' } })
  expect(await frame('G90\nG1 X200 S500 F60\n')).toEqual({})
  expect(await frame('G90\n')).toBe('refused')
  await ask('/processing/stop')
  // The first three reports belong to the frame that ran to its end. A stop is followed by
  // FINISHED as well.
  expect(reports.slice(3)).toEqual(words('PREPARED', 'STARTED', 'STOPED', 'FINISHED'))
  expect(machine.picture.bounds()).toBeNull()
})

// In real time the 100 mm at F60 take 100 seconds, so the job cannot end by itself between these
// steps. A missing part adds "not work" only when it hinders a start or a running job; an open lid
// pauses, a missing board stops.
it('waits for what is missing, pauses under an open lid, and stops without its base board', async () => {
  const reports = await start(1)
  const { machine } = device
  machine.setPart('fan', false)
  await send([TOOL_TYPE.LASER, program(30, 'G0 X100 Y50\nG1 X200 S500 F60\nG1 S0\n')])
  machine.pressStart()
  expect(machine.state).toBe('ready')
  machine.setPart('fan', true)
  machine.pressStart()
  machine.setPart('lid', false)
  // A press under the open lid only repeats the complaint and leaves the job paused.
  machine.pressStart()
  expect(machine.state).toBe('paused')
  machine.setPart('lid', true)
  machine.pressStart()
  machine.setPart('board', false)
  expect(reports).toEqual([
    'SMOKING_FAN DISCONNECT',
    'WORK_PREPARED',
    'SMOKING_FAN DISCONNECT not work',
    'SMOKING_FAN CONNECT',
    'WORK_STARTED',
    'GAP OPEN not work',
    'WORK_PAUSED',
    'GAP OPEN not work',
    'GAP CLOSE',
    'WORK_STARTED',
    'DRAWER OPEN not work',
    'WORK_STOPED',
    'WORK_FINISHED',
  ])
})

it('measures down to the material from where each head allows it, and says what kept it from doing so', async () => {
  await start()
  const { machine } = device
  const measure = () => ask('/peripheral/workhead_ZHeight', { action: 'get' })
  machine.thickness = 1.5
  // Values are tenths of a millimetre and shrink with the thickness: 35 - 1.5 gives 335 for the
  // laser, 27 - 1.5 gives 255 for the print head, and 24 - 1.5 gives 225 once the board is out.
  expect(await measure()).toEqual({ value: 335, error: 0 })
  machine.fit({ active: 'printer' })
  expect(await measure()).toEqual({ value: 255, error: 0 })
  machine.setPart('board', false)
  expect(await measure()).toEqual({ value: 225, error: 0 })
  machine.measuring = 'tooHigh'
  expect(await measure()).toMatchObject({ error: 7 })
})

it('keeps what a calibration has found of a head; a job that heeds it lies where it should', async () => {
  await start()
  const { machine } = device
  const offset = (action: string, type: string, value = '') =>
    ask('/peripheral/crossred_Offset', { action, type, value, sn: '' })
  const kept = async () => (await ask('/config/get', { kv: ['LASER_20W'] })).LASER_20W
  expect(await offset('getSN', 'LASER')).toEqual({ sn: await kept() })
  // Without arguments this swaps the laser for another of its kind, whose serial number is not the
  // one kept in the settings.
  machine.fit()
  expect((await offset('getSN', 'LASER')).sn).not.toBe(await kept())
  expect(await offset('getSN', 'PRINTER')).toBe('refused')

  // This laser sits 1 mm farther from the axes, so the program below allows for 30 mm instead of
  // 29 and still burns LINE.
  machine.carriage.miss.x = 1
  await offset('set', 'drivingLaser', 'R1X1Y0Z30')
  await offset('set', 'drivingLaser', 'R2X1Y0Z28')
  expect(await offset('get', 'drivingLaser', 'R1')).toEqual({ value: 'R1X1Y0Z30' })
  await send([TOOL_TYPE.LASER, program(30, line(29 + 1))])
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(compareLines(markedOn(machine.picture), LINE)).toEqual(exact)
})

it('drives in steps until a line says otherwise, and finds home only when it is closed', async () => {
  const reports = await start()
  const { machine } = device
  const place = async () => Object.values(await ask('/peripheral/position', { aix: 'all', datatype: 'absolute' }))
  // The three may arrive in any order, but as steps they add up to 20, 20 either way.
  await Promise.all(['G91X10F6000', 'G91Y20F6000', 'G91X10F6000'].map((cmd) => ask(`/cnc/cmd?cmd=${cmd}`)))
  await expect.poll(place).toEqual([20, 20, 0])
  const goTo = (x: number) => ask('/peripheral/laser_head', { action: 'go_to', waitTime: 1, x })
  await goTo(60)
  // G91 still holds for other moves, so 60 is a step from 20 to 80; after G90 the same 60 is a
  // place.
  expect(await place()).toEqual([80, 20, 0])
  await ask('/cnc/cmd?cmd=G90')
  await goTo(60)
  expect(await place()).toEqual([60, 20, 0])

  reports.length = 0
  machine.setPart('lid', false)
  const home = () => ask('/peripheral/laser_head', { action: 'go_home' })
  const isLost = async () => (await ask('/peripheral/laser_head', { action: 'getResetInterrupt' })).resetinterrupt
  // An open lid breaks the way home and marks the reference position as lost, until a later search
  // succeeds.
  expect(await home()).toBe('refused')
  expect(await isLost()).toBe(1)
  machine.setPart('lid', true)
  expect(await home()).toEqual({})
  expect(await isLost()).toBe(0)
  expect(await place()).toEqual([0, 0, 0])
  expect(reports).toEqual(['GAP OPEN', 'MOTOR_HOME FIND_EXCEPTION GAP OPEN', 'GAP CLOSE', 'AXIS_HOME_FINISHED'])
})

it('marks places at its button and where the bed is tapped', async () => {
  const reports = await start()
  const { machine } = device
  await ask('/peripheral/calibrate_area', { action: 'enter' })
  machine.moveHead(40, 50)
  machine.pressStart()
  await ask('/peripheral/calibrate_area', { action: 'exit' })
  machine.moveHead(60, 50)
  const marked = 'LASER_HEAD MODE_CHANGE {"x":40,"y":50}'
  // The first mark comes from moving the head while marking is on, the second from the button. The
  // move after the exit marks nothing.
  expect(reports).toEqual([marked, marked])
})

// The scale turns millimetres round the surface into values of U: 10 mm are U10 on the roller and
// about U-13.58 on the chuck. From 10 to 25 the burn therefore runs 15 mm, from 50 to 65.
it.each([
  ['roller', 1],
  ['chuck', -128 / 0.6 / (50 * Math.PI)],
] as const)('burns round a cylinder that a %s turns', async (attachment, scale) => {
  await start()
  const { machine } = device
  const round = `G0 X71 Y40\nG0 U${10 * scale}\nG1 X81 S500 F60000\nG1 U${25 * scale}\nG1 S0\nG0 U0\n`
  await send([TOOL_TYPE.LASER, program(30, round)])
  machine.attachment = attachment
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(compareLines(markedOn(machine.picture), [[100, 50, 110, 50, 110, 65]])).toEqual(exact)
})

it('prints a picture that comes with its dots, where the nozzles of its head are', async () => {
  await start()
  const { machine } = device
  machine.fit({ active: 'printer' })
  // A cyan bar: 4 mm long, and 1 mm high.
  const columns = 40
  const rows = 10
  const pitch = 0.1
  // Each row holds four inks of 5 bytes, one bit for each of the 40 columns. Filling the first 5
  // of every 20 bytes sets cyan alone.
  const bits = new Uint8Array(rows * 4 * 5)
  for (let row = 0; row < rows; row++) bits.fill(0xff, row * 20, row * 20 + 5)
  const dots = packDotFile({ columns, rows, pitchX: pitch, pitchY: pitch, left: 0.05, top: 0.05, bits })
  const way = 'M450 S3 D0.mbd\nG0 X64 Y57 F14400\nM450 S5\nG0 X68 Y57 F14400\n'
  // The print is an archive within the job's archive, and its program is looked up by exactly this
  // name.
  const print = zipSync({ 'print_gcode.txt': strToU8(program(24, way)), '0.mbd': dots })
  expect(await send([TOOL_TYPE.PRINTER, print])).toEqual({})
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(machine.complaints).toEqual([])
  expect(machine.picture.media).toEqual(['ink #00ffff'])
  // Bounds count tenths of a millimetre: 40 columns and 10 rows of 0.1 mm span 1000 to 1040 and
  // 500 to 510.
  expect(machine.picture.bounds()).toEqual({ left: 1000, top: 500, right: 1040, bottom: 510 })
})
