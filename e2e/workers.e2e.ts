import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawing } from '@/workers/dxf/test-drawings'
import type { ModulePage } from './canvas-page'
import { openWorkerModule } from './worker-page'

let workers: ModulePage<typeof import('./pages/workers')>

beforeAll(async () => {
  workers = await openWorkerModule('pages/workers.ts')
})
afterAll(() => workers?.close())

test('a trace cancelled half way frees the pool at once, and the next one runs', async () => {
  const { cancelled, cancelTime, next, nextTime } = await workers.call('cancelTrace')
  expect(cancelled).toBe('cancel')
  expect(next).toEqual([{ color: '0,0,0', path: [expect.stringContaining('M')] }])
  expect(cancelTime).toBeLessThan(100)
  expect(nextTime).toBeLessThan(3000)
})

test('each kind of worker answers, and goes on after a failure', async () => {
  const line = ['LINE', 10, 0, 20, 0, 11, 10, 21, 5]
  const answers = await workers.call('askAll', drawing({ unit: 1, entities: [line] }))
  expect(answers).toEqual({
    union: { dPath: expect.stringMatching(/^M/), fillRule: 'nonzero' },
    simple: [expect.stringMatching(/^M/)],
    area: 100,
    grown: expect.stringContaining('11, '),
    drawing: { svg: expect.stringContaining('254mm'), leftOut: [] },
    anchor: { result: { angle: 0, cx: 0, cy: 0 } },
    fault: 'Error: No handler for unknown',
    again: true,
  })
})
