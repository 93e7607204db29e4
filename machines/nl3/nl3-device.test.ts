import { strToU8, zipSync } from 'fflate'
import { afterEach, expect, it } from 'vitest'
import { TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { compareLines, markedOn } from '../motion/compare'
import { type Nl3Device, startNl3Device } from './nl3-device'

let device: Nl3Device
afterEach(() => device.close())

/** Answers what the machine reports, in short. */
async function start(timeFactor = Infinity) {
  const ports = { http: 0, socket: 0, firmware: 0, panel: 0 }
  device = await startNl3Device({ timeFactor, ports })
  const reports: string[] = []
  device.machine.on('word', (word) => {
    const { module, type, info } = JSON.parse(word)
    if (type !== 'MODE_CHANGE' || module !== 'STATUS_CONTROLLER')
      reports.push(
        [module, type, typeof info === 'string' ? info : JSON.stringify(info)]
          .join(' ')
          .replace(/STATUS_CONTROLLER |working/g, '')
          .trim(),
      )
  })
  return reports
}

async function ask(path: string, body?: object | string | Uint8Array<ArrayBuffer>) {
  const isBare = typeof body === 'string' || body instanceof Uint8Array
  const reply = await fetch(
    `http://127.0.0.1:${device.ports.http}${path}`,
    body === undefined ? {} : { method: 'POST', body: isBare ? body : JSON.stringify(body) },
  )
  const { code, data } = (await reply.json()) as any
  return code === 0 ? data : 'refused'
}

const program = (height: number, lines: string) =>
  `G90\nG0 Z0\nM4 S0\nG0 Z${height}\n${lines}G0 S0\nG0 Z0\nG0 X0 Y0\nM6\n`
/** A line of 10 mm at 100, 50 of the bed, for a head that stands so far beside the axes. */
const line = (beside: number) => `G0 X${100 - beside} Y50\nG1 X${110 - beside} S500 F60000\nG1 S0\n`
const BURNT = program(30, line(29))

function pack(programs: [ToolType, string][]) {
  const names = programs.map((_, index) => `t_${index}` as const)
  const entries = programs.map(([tool_type], index) => [
    names[index],
    { cycle_num: 1, tool_type, file_name: `${index}.txt` },
  ])
  const description = { task_total: names.length, task_list: names, ...Object.fromEntries(entries) }
  return zipSync({
    ...Object.fromEntries(programs.map(([, text], index) => [`task/${index}.txt`, strToU8(text)])),
    'task/describe.json': strToU8(JSON.stringify(description)),
  })
}
const send = (...programs: [ToolType, string][]) =>
  ask('/processing/upload?gcodeType=combine&taskId=t1', pack(programs))
const exact = { stray: 0, missing: 0 }
const LINE = [[100, 50, 110, 50]]
const words = (...names: string[]) => names.map((name) => `WORK_${name}`)

it('runs the programs of a job one after the other, each with its head, at one press', async () => {
  const reports = await start()
  const { machine } = device
  machine.fit({ passive: 'pen' })
  reports.length = 0
  const drawn = 'G0 X130 Y70\nG0 Z25\nG1 X140 F60000\nG0 Z18\n'
  expect(await send([TOOL_TYPE.LASER, BURNT], [TOOL_TYPE.BRUSH, program(18, drawn)])).toEqual({})
  expect(await ask('/device/runningStatus')).toMatchObject({ curMode: { mode: 'Work', subMode: 'workReady' } })
  machine.pressStart()
  await expect.poll(() => machine.state).toBe('idle')
  expect(compareLines(markedOn(machine.picture.of('beam')), LINE)).toEqual(exact)
  expect(compareLines(markedOn(machine.picture.of(`pen ${machine.penColour}`)), [[110, 70, 120, 70]])).toEqual(exact)
  expect(reports).toEqual(words('PREPARED', 'STARTED', 'FINISHED'))
  expect(machine.complaints).toEqual([])
  expect(await ask('/peripheral/position', {})).toEqual({ X: 0, Y: 0, Z: 0 })
})

it.each<[heads: object, tools: ToolType[], wrong: string]>([
  [{ active: 'printer' }, ['Laser'], 'NO LASER'],
  [{ active: 'none' }, ['Knife_Driving'], 'NO KNIFE_DRIVING'],
  [{ passive: 'knife' }, ['Laser', 'Brush'], 'NO BRUSH'],
  [{ passive: 'pen', active: 'disc' }, ['Brush_Custom'], 'BRUSH_CUSTOM && KNIFE_DRIVING'],
  [{}, ['Laser', 'Knife_Driving'], 'COMBINE TOOL ERROR'],
])('with %j it refuses a job for %j', async (heads, tools, wrong) => {
  const reports = await start()
  device.machine.fit(heads)
  expect(await send(...tools.map((tool): [ToolType, string] => [tool, '']))).toBe('refused')
  expect(reports.at(-1)).toBe(`LASER_HEAD VALUE_WARNNING ${wrong}`)
})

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
  expect(reports.slice(3)).toEqual(words('PREPARED', 'STARTED', 'STOPED', 'FINISHED'))
  expect(machine.picture.bounds()).toBeNull()
})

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
  machine.pressStart()
  expect(machine.state).toBe('paused')
  machine.setPart('lid', true)
  machine.pressStart()
  machine.setPart('board', false)
  expect(reports).toEqual([
    ...['SMOKING_FAN DISCONNECT', 'WORK_PREPARED', 'SMOKING_FAN DISCONNECT not work', 'SMOKING_FAN CONNECT'],
    ...['WORK_STARTED', 'GAP OPEN not work', 'WORK_PAUSED', 'GAP OPEN not work', 'GAP CLOSE', 'WORK_STARTED'],
    ...['DRAWER OPEN not work', 'WORK_STOPED', 'WORK_FINISHED'],
  ])
})
