import { afterEach, expect, it } from 'vitest'
import { takeTestBlock } from '../host/services/test-context'
import { MODELS, type StartedDevice } from './models'

let device: StartedDevice | undefined
afterEach(() => device?.close())

const USER = { alias: 'config', type: 'user' }
const FILE = '/processing/upload?fileType=txt'
const CAMERA = ':8329'

/** Requests of the right path with a wrong method, parameter or member: "POST /path", and what is sent. */
const REFUSED: Record<string, [request: string, body?: string | object][]> = {
  TK2: [
    ['GET /cmd'],
    ['GET /cmd?cmd=M4711'],
    ['GET /cmd?cmd=M97%20S7'],
    ['POST /cmd', ''],
    ['POST /cnc/data?filetype=0', ''],
    ['POST /cnc/data?filetype=1', ''],
    ['POST /cnc/data', 'M17 S1\n'],
    ['GET /system?action=set_dev_name'],
    ['POST /net/set_wifi', { mode: 1, username: '', passwd: 'lathmere' }],
  ],
  VR1: [
    [`POST ${FILE}`, 'G0 X1\n'],
    ['POST /peripheral/motion_control', { action: 'infoSet', data: [{ type: 'red', params: { nobodysDelay: 1 } }] }],
    ['POST /peripheral/motion_control', { action: 'forget', data: [{ type: 'red' }] }],
    ['POST /focus/control', { action: 'light_source', switch: 'green' }],
    ['POST /config/get', { kv: ['gapCheck'] }],
    ['POST /config/set', { ...USER, kv: { smokeFanSpeed: 1 } }],
    ['POST /config/set', { ...USER, kv: { purifierTimeout: 'long' } }],
    ['POST /system?action=version_v2'],
  ],
  VR3: [
    ['POST /upload/file?fileName=tmp.gcode', 'G0 X1\n'],
    ['PUT /processing/upload/config'],
    ['PUT /device/upgrade-mode?mode=ready'],
    ['PUT /camera/exposure'],
    ['POST /laser-head/parameter'],
    ['GET /download/bin'],
    ['PUT /device/configs', { ...USER, kv: { smokeFanSpeed: 1 } }],
  ],
  NL1: [
    ['GET /cnc/data'],
    ['GET /cnc/data?action=dance'],
    ['GET /cnc/cmd?cmd=M4711'],
    ['GET /setfilllight'],
    ['GET /setlaserpower?power=1'],
    ['POST /setprintToolType?type=Spoon'],
    ['GET /file'],
    ['GET /camera' + CAMERA],
    ['POST /net/wifi_mode', { mode: 1 }],
  ],
  HW1: [
    ['POST /cnc/data', 'G0 X1\n'],
    ['GET /setpurifiercontinue'],
    ['POST /setprintToolType?type=Knife'],
    ['GET /cnc/data?query=progress'],
  ],
  HW2: [
    [`POST ${FILE}`, 'G0 X1\n'],
    ['POST /peripheral/digital_lock', {}],
    ['POST /peripheral/ir_led', { index: 1 }],
    ['POST /peripheral/laser_head', { action: 'go_to', x: 10 }],
    ['GET /upgrade_version?force_upgrade=1:8087'],
    ['GET /file'],
    ['GET /debug?password=workbench'],
    ['POST /camera/exposure' + CAMERA, { value: 80 }],
    ['POST /config/get', { ...USER, kv: ['smokeFanSpeed'] }],
  ],
  HW3: [
    ['POST /upload?filename=fan.bin', 'firmware'],
    ['POST /peripheral/coaxial_Ir', {}],
  ],
  NL3: [
    [`POST ${FILE}`, 'G0 X1\n'],
    ['GET /peripheral/airassist'],
    ['POST /peripheral/gap', { action: 'open' }],
    ['POST /peripheral/laser_head', { action: 'go_to', x: 'left' }],
    ['GET /setprintToolType?type=Spoon'],
    ['POST /config/get', { kv: ['motionPowerCut'] }],
  ],
  BZ1: [['POST /upload?filename=frame.gcode', ''], ['POST /upload?filename=tmp.gcode', ''], ['GET /burn']],
}

it.each(Object.keys(REFUSED))('a %s refuses what its family does not ask', async (model) => {
  const address = `${takeTestBlock()}.2`
  device = await MODELS[model].start({ address })
  const taken: string[] = []
  for (const [request, body] of REFUSED[model]) {
    const [, method, path, port = ':8080'] = /^(\w+) (.+?)(:\d+)?$/.exec(request)!
    const reply = await fetch(`http://${address}${port}${path}`, {
      method,
      ...(body !== undefined && { body: typeof body === 'string' ? body : JSON.stringify(body) }),
    })
    const answer = reply.ok ? await reply.text() : 'invalid request'
    if (!/"code":1,|"result":"fail|invalid request/.test(answer)) taken.push(`${request}: ${answer}`)
  }
  expect(taken).toEqual([])
  expect(device.machine.state).toBe('idle')
})
