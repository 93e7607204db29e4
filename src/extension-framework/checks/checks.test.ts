import { expect, test } from 'vitest'
import { guard } from './guard'
import { runCheckSequence, selectChecks, type CheckTable } from './runners'
import { BASE_CHECKS } from './tables'

const seen: string[] = []
const table: CheckTable = {
  connect: { check: (ext) => !ext.connected, handler: () => seen.push('base') },
  truthy: { check: () => 'yes', handler: () => seen.push('truthy') },
  broken: { check: () => Promise.reject(new Error('no')), handler: () => seen.push('broken') },
}

class Machine {
  connected = true
  logInfo() {}
  logError() {}
  frame(speed: number) {
    return speed * 2
  }
}
class First extends Machine {}
class Second extends Machine {}
guard(First, 'frame', { table, names: ['connect', 'truthy', 'unknown'] })

test('a guard belongs to one model and refuses with a code', async () => {
  const [first, second] = [new First(), new Second()]
  await expect(first.frame(2)).resolves.toBe(4)
  expect(second.frame(2)).toBe(4)
  first.connected = false
  await expect(first.frame(2)).rejects.toEqual({ code: -1, message: 'connect检测失败', key: 'connect' })
  expect(seen).toEqual(['base'])

  class Third extends Machine {}
  guard(Third, 'frame', { table, names: ['broken'] })
  await expect(new Third().frame(1)).rejects.toEqual({ code: -2, message: '检测异常' })
})

test('an override changes one action only', async () => {
  const changed = selectChecks(['connect'], table, { connect: { handler: () => seen.push('own') } })
  seen.length = 0
  expect(await runCheckSequence({ ...new Machine(), connected: false, logInfo() {} } as never, changed, [])).toEqual([
    false,
    'connect',
  ])
  expect(seen).toEqual(['own'])
  expect(selectChecks(['connect'], table).connect.handler).toBe(table.connect.handler)
})

test.each([
  ['goes on without flame detection', 'onPositiveClick', true, false],
  ['switches it on', 'onNegativeClick', true, false],
  ['wants it on, but the machine does not answer', 'onNegativeClick', false, true],
  ['closes the question', 'onClose', true, true],
])('a fire risk: the user %s', async (_, answer, isObeyed, isRefused) => {
  const ext = {
    ...new Machine(),
    checkIsFlameAlarmOpen: () => false,
    checkIsFlammability: () => true,
    openFlameAlarm: async () => isObeyed || Promise.reject(new Error('silent')),
    appContext: { t: String, sensorsTrack() {}, dialog: { warning: (dialog: any) => dialog[answer]() } },
    message: { error() {} },
    logError() {},
  }
  expect(await BASE_CHECKS.flammability.check(ext as never)).toBe(isRefused)
})
