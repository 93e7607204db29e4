import { expect, test, vi } from 'vitest'
import { MiddleCenter, TIMEOUT_MESSAGE, type Request } from './broker'
import { DFService } from './service'

class Echo extends DFService {
  events: unknown[] = []
  override processEvent({ data }: { data?: unknown }): void {
    this.events.push(data)
  }
}

test('each reply settles its own request, whenever it comes', async () => {
  const broker = new MiddleCenter()
  const sent: Request[] = []
  const service = new Echo('x', broker)
  broker.delegate = { request: (record) => sent.push(record) }
  const first = service.request('a')
  const second = service.request('b', [1])
  broker.onResponse(JSON.stringify({ id: sent[1].id, code: 0, data: 'B' }))
  broker.onResponse({ id: sent[0].id, code: '0', message: 'no' })
  await expect(first).rejects.toBe('no')
  await expect(second).resolves.toBe('B')

  broker.delegate = { request: ({ id }) => broker.onResponse({ id, code: 0, data: 'at once' }) }
  await expect(service.request('c')).resolves.toBe('at once')

  broker.processEvent({ service: 'x', eventName: 'e', data: 7 })
  broker.processEvent({ service: 'nobody', eventName: 'e' })
  expect(service.events).toEqual([7])
})

test('a late reply changes nothing', async () => {
  vi.useFakeTimers()
  const broker = new MiddleCenter()
  const late = broker.request({ service: 'x', method: 'm', timeout: 5000 })
  const failure = expect(late).rejects.toBe(TIMEOUT_MESSAGE)
  await vi.advanceTimersByTimeAsync(5000)
  broker.onResponse({ id: 1, code: 0, data: 'late' })
  await failure
  vi.useRealTimers()
})
