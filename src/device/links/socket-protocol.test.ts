import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseSocketMessage, SocketProtocol, type MachineSocket, type SocketReport } from './socket-protocol'

const frame = (...bytes: number[]) => Uint8Array.from(bytes).buffer
const VERSION_FRAME = [0xf0, 1, 2, 3, 4, 5, 0x4d, 0x39, 0x39, 0x20, 0x56, 0x31, 0x2e, 0x30, 0x53, 0xf7]

const send = vi.fn((_data: string | Uint8Array) => {})
let socket: MachineSocket & { readyState: number }
let reports: SocketReport[]

async function connect(isHeartbeat = false) {
  reports = []
  send.mockClear()
  const protocol = new SocketProtocol({
    open: () => {
      socket = {
        readyState: 0,
        onopen: null,
        onclose: null,
        onerror: null,
        onmessage: null,
        send,
        close: vi.fn(),
      }
      return socket
    },
    report: (report) => reports.push(report),
    log: () => undefined,
  })
  const opened = protocol.createSocket({ url: 'ws://1.2.3.4:8081', isHeartbeat })
  socket.readyState = 1
  socket.onopen!()
  await opened
  return protocol
}
const types = () => reports.map(({ type }) => type)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['M99', undefined, ['M99 V1.0\r\n'], 'V1.0'],
  ['M99', undefined, ['M100 x', 'M99 99'], '99'],
  // A set of characters is cut away, not the command.
  ['M99', undefined, ['M999'], ''],
  ['M99', undefined, [], ''],
  ['M9092 T5000', [1, 2, 3, 4, 5], ['M9092 T5000 7'], '7'],
  ['M99 T5000', [1, 2, 3, 4, 5], [frame(...VERSION_FRAME)], 'V1.0'],
  ['M99 T5000', [2, 2, 3, 4, 5], [frame(...VERSION_FRAME)], ''],
])('%s sent to accessory %j and answered with %j gives "%s"', async (cmd, startCmd, answers, value) => {
  const protocol = await connect()
  const reply = protocol.execCmd({ cmd, startCmd, type: 'get' })
  for (const data of answers) socket.onmessage!({ data })
  await vi.advanceTimersByTimeAsync(5000)
  expect(await reply).toBe(value)
})

test('commands go out as text, or framed for an accessory', async () => {
  const protocol = await connect()
  const command = { cmd: 'M99', args: '2', type: 'set' }
  expect(await protocol.execCmd(command)).toBe(command)
  await protocol.execCmd({ cmd: 'M99', type: 'set', startCmd: [1, 2, 3, 4, 5] })
  expect(send.mock.calls[0]).toEqual(['M99 2\n'])
  expect([...send.mock.calls[1][0]]).toEqual([0xf0, 1, 2, 3, 4, 5, 0x4d, 0x39, 0x39, 0x0a, 0x58, 0xf7])
})

test('a damaged frame is read as a message with a header', () => {
  expect(parseSocketMessage(frame(...VERSION_FRAME))).toEqual({ command: 'M99 V1.0', deviceId: 1 })
  const damaged = VERSION_FRAME.with(14, 0x54)
  expect(parseSocketMessage(frame(...damaged))).toEqual({ command: 'V1.0T\u00f7' })
})

test('the link hears of life every second, or only when the machine speaks', async () => {
  const protocol = await connect()
  await vi.advanceTimersByTimeAsync(3000)
  expect(types()).toEqual(['open', 'heartbeat', 'heartbeat', 'heartbeat'])
  protocol.closeSocket()

  await connect(true)
  await vi.advanceTimersByTimeAsync(3000)
  expect(types()).toEqual(['open'])
  expect(send).toHaveBeenCalledTimes(3)
  expect(send.mock.calls[0][0]).toMatch(/^([\da-f]{2}:){5}[\da-f]{2}$/)
  socket.onmessage!({ data: 'ok' })
  expect(types()).toEqual(['open', 'heartbeat', 'message'])

  socket.onclose!({ code: 1006, reason: '' })
  await vi.advanceTimersByTimeAsync(3000)
  expect(types().at(-1)).toBe('close')
  expect(vi.getTimerCount()).toBe(0)
})
