import { afterEach, expect, test, vi } from 'vitest'
import { HostSocket } from './host-socket'

class FakeSocket {
  static readonly OPEN = 1
  static last: FakeSocket
  readyState = 0
  readonly sent: string[] = []
  onopen?: () => void
  onclose?: () => void
  onmessage?: (event: { data: string }) => void
  constructor() {
    FakeSocket.last = this
  }
  send = (text: string) => this.sent.push(JSON.parse(text).method)
  open() {
    this.readyState = 1
    this.onopen!()
  }
  close() {
    this.readyState = 3
    this.onclose!()
  }
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('what a host has not answered when it ends fails, and what is asked meanwhile waits for the next one', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('location', { host: 'here' })
  vi.stubGlobal('fetch', async () => undefined)
  const answers: unknown[] = []
  const socket = new HostSocket(({ type, data }) => type && answers.push([data.id, data.code]), 'tab')
  const ask = (id: number, method: string) => socket.ask({ id, service: 'qfile', method })
  ask(1, 'early')
  FakeSocket.last.open()
  ask(2, 'answered')
  FakeSocket.last.onmessage!({ data: '{"type": "response", "data": {"id": 2, "code": 0}}' })
  FakeSocket.last.close()
  ask(3, 'meanwhile')
  await vi.runAllTimersAsync()
  FakeSocket.last.open()
  expect(answers).toEqual([
    [2, 0],
    [1, 1],
  ])
  expect(FakeSocket.last.sent).toEqual(['meanwhile'])
})
