/*
 * Runs a whole device and talks to it over real HTTP and WebSocket connections, so that links,
 * routes and machine are checked together. Each test starts its own device, sends requests, and
 * compares the replies with the words that the machine says and the state it ends in. The device
 * sits in a shared variable, which the helpers read and the hook closes after each test.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startTkDevice, type TkDevice, type TkDeviceOptions } from './tk-device'

let device: TkDevice
afterEach(() => device.close())

/**
 * Port 0 lets the system choose a free port, so requests must take theirs from device.ports.
 * Infinite speed makes moves end without waiting; tests that need a busy machine pass timeFactor
 * 1.
 */
async function start(options: Partial<TkDeviceOptions> = {}) {
  const ports = { http: 0, socket: 0, cable: 0, panel: 0 }
  device = await startTkDevice({ model: 'TK1', timeFactor: Infinity, ports, ...options })
  const words: string[] = []
  device.machine.on('word', (word) => words.push(word))
  return words
}

/**
 * Replies that don't begin with a brace come back as text, such as the OK of an upgrade.
 */
async function ask(path: string, init?: RequestInit) {
  const text = await (await fetch(`http://127.0.0.1:${device.ports.http}${path}`, init)).text()
  return text.startsWith('{') ? JSON.parse(text) : text
}

/**
 * Four sides of 10 mm, with corners at 10 and 20 mm: 40 mm burnt in all.
 */
const square = `M17 S1
M207 S1
M205 X424 Y400
M101
G90
G0 X10 Y10
G1 X20 S1000 F3000
G1 Y20
G1 X10
G1 Y10
G1 S0
M18
M28
`

function form(text: string) {
  const parts = new FormData()
  parts.append('anything', new Blob([text], { type: 'text/plain' }), 'tmp.gcode')
  return { method: 'POST', body: parts }
}

const ended = (word: string) => expect.poll(() => device.machine.state + word).toBe('idle' + word)

describe('jobs over the network', () => {
  it('keeps a job until the button is pressed, and burns it', async () => {
    const words = await start()
    // A comment longer than any piece that arrives, so that the form is read across its seams.
    const text = `# ${'-'.repeat(200_000)}\n` + square
    expect(await ask('/cnc/data?filetype=1', form(text))).toEqual({ result: 'ok' })
    expect(device.machine.state).toBe('ready')
    device.machine.pressStart()
    await ended('')
    expect(words).toEqual(['ok:WORKING_ONLINE', 'M28', 'ok:IDLE'])
    // Ten cells make a millimetre, so 10 mm is cell 100. The line at 20 mm burns cell 200, and the
    // right and bottom bounds lie one past it.
    expect(device.machine.picture.bounds()).toEqual({ left: 100, top: 100, right: 201, bottom: 201 })
  })

  it.each([
    [
      'that names its boundary nowhere but in the body',
      `--x\r\nContent-Disposition: form-data\r\n\r\n${square}\r\n--x--\r\n`,
      'multipart/form-data',
    ],
    [
      'in several parts',
      `--x\r\n\r\nM17 S1\n\r\n--x\r\nA: b\r\n\r\n${square}\r\n--x--`,
      'multipart/form-data; boundary=x',
    ],
    ['that is no form at all', square, 'text/plain'],
  ])('takes an upload %s', async (_, body, type) => {
    await start()
    const upload = { method: 'POST', body, headers: { 'Content-Type': type } }
    expect(await ask('/cnc/data?filetype=1', upload)).toEqual({ result: 'ok' })
    device.machine.pressStart()
    await expect.poll(() => device.machine.lastReport?.burnt).toBeCloseTo(40)
    expect(device.machine.complaints).toEqual([])
  })

  it('refuses a job while it works, and an upload that breaks off', async () => {
    // At real speed the job is still running when the second upload arrives.
    await start({ timeFactor: 1 })
    await ask('/cnc/data?filetype=1', form(square))
    device.machine.pressStart()
    expect(await ask('/system?action=get_working_sta')).toEqual({ working: '1' })
    expect(await ask('/cnc/data?filetype=1', form(square))).toEqual({ result: 'fail' })
    // Ends the first job, so that the idle state below shows that the broken upload has stored
    // nothing.
    await ask('/cnc/data?action=stop')
    const broken = {
      method: 'POST',
      body: '--x\r\n\r\nM17',
      headers: { 'Content-Type': 'multipart/form-data; boundary=x' },
    }
    expect(await ask('/cnc/data?filetype=1', broken)).toMatch('breaks off')
    expect(device.machine.state).toBe('idle')
  })
})

it.each([
  [false, ['reply', 'ok:IDLE']],
  [true, ['ok:IDLE', 'reply']],
])('says the end of a jog after its reply, or before it when asked to', async (wordsFirst, order) => {
  const words = await start({ wordsFirst })
  // G92 calls the head's present place zero, so X20 is a way of 20 mm from wherever it stands.
  const body = 'M17 S1\nM207 S0\nM106 S1\nM205 X426 Y403\nM101\nG92 X0 Y0\nG90\nG1 X20 F3000 S0\nM18\n'
  const from = device.machine.position.x
  expect(await ask('/cmd', { method: 'POST', body })).toEqual({ result: 'ok' })
  words.push('reply')
  // Without wordsFirst the move starts 20 ms after it is accepted, so its word has to be waited
  // for.
  await expect.poll(() => words).toEqual(order)
  expect(device.machine.position.x).toBe(from + 20)
})

it('obeys single commands and tells what was set', async () => {
  await start({ power: 20 })
  // Covers arguments without a space before them, a negative number, and white space after the
  // word.
  for (const command of ['M98X1.5 Y-2', 'M97 S1', 'M309N3', 'M9 S30 N9007199254740991', 'M108 \n'])
    await ask('/cmd?cmd=' + encodeURIComponent(command))
  expect(await ask('/system?action=offset')).toEqual({ x: 1.5, y: -2 })
  expect(await ask('/system?action=dotMode')).toEqual({ dotMode: 1 })
  expect(await ask('/peripherystatus')).toMatchObject({ sdCard: 1, flameAlarmSensitivity: 3 })
  expect(await ask('/getlaserpowertype')).toEqual({ power: 20 })
  expect(device.machine.lightPower).toBe(30)
})

it('has a socket only with newer firmware, and comes back with it after an update', async () => {
  // Exactly the last version without a socket: the comparison asks for a higher one.
  await start({ version: '40.30.010' })
  const open = () =>
    new Promise<boolean>((resolve) => {
      // Each poll opens a new connection, as one that failed doesn't try again.
      const socket = new WebSocket(`ws://127.0.0.1:${device.ports.socket}`)
      socket.on('open', () => resolve(true))
      socket.on('error', () => resolve(false))
    })
  expect(await open()).toBe(false)
  expect(await ask('/upgrade', form('{"version": "40.30.020"}'))).toBe('OK')
  await expect.poll(() => device.machine.state).toBe('off')
  await expect.poll(open).toBe(true)
  expect(await ask('/system?action=version')).toMatchObject({ version: '40.30.020' })
})
