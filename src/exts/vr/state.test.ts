import { afterEach, expect, test, vi } from 'vitest'
import { createMachine } from '@lathmere/framework'
import { createTestApp } from '@/extension-framework/machine/test-app'
import { model as vr1 } from '../VR1'
import { model as vr3 } from '../VR3'
import { readState as readVr1State } from '../vr1-series/state'
import { readState as readVr3State } from '../vr3-series/state'

afterEach(() => vi.useRealTimers())

test.each<[string, any, (session: any) => Promise<void>]>([
  ['VR1', vr1, readVr1State],
  ['VR3', vr3, readVr3State],
])('a %s counts as connected before it tells its settings and parts, which then hold', async (_, model, readState) => {
  vi.useFakeTimers()
  const machine = createMachine<any, any>(model, createTestApp().app)
  const later = (answer: object) => () => new Promise((resolve) => setTimeout(resolve, 8000, answer))
  const calls = {
    status: async () => ({ mode: 'P_IDLE', subMode: '', des: '' }),
    delays: async () => ({ red: {}, blue: {} }),
    hasLostJob: async () => false,
    getConfigs: later({ gapCheck: true }),
    parts: later({ isCoverOpen: false }),
  }
  const reading = readState({ machine, calls, rules: {}, reportedStates: 0 })
  await vi.advanceTimersByTimeAsync(6000)
  await reading
  expect(machine.info).toMatchObject({ status: 'IDLE' })
  expect(machine.info.isCoverOpen).toBe(undefined)
  await vi.advanceTimersByTimeAsync(3000)
  expect(machine.info).toMatchObject({ gapCheck: true, isCoverOpen: false })
})
