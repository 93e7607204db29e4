/*
 * Plays the screens against a machine whose driver has nothing but accessories, over a scripted
 * exchange. Each line sent is noted in `said`, its answer is looked up in `answers`, and toasts
 * land in `told`. Before each test the machine connects and reads its accessories once, so a test
 * starts with a linked fan and an empty `said`. Timers are fake: whatever sleeps on its way has to
 * go through `settled`, or it would never end.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { accessoriesOf } from '../../accessories/reports'
import type { Link } from '../../machine/link'
import { createMachine, MACHINE_INFO, type Machine } from '../../machine/machine'
import type { Driver, Model } from '../../machine/model'
import { createTestApp } from '../../machine/test-app'
import { usePairing } from './pairing'
import { accessorySettings } from './settings'

const FAN = '0,AA:01,4601AB,1'
/**
 * Stops before the last field, so that a test can append 0 or 1 to it.
 */
const PURIFIER = '0,AA:02,4501AB'

let answers: Record<string, string | Error>
let said: string[]
let told: unknown[]
let machine: Machine
let link: AbortController

beforeEach(async () => {
  vi.useFakeTimers()
  link = new AbortController()
  said = []
  answers = {
    M9091: 'OK',
    M9092: `${FAN};${PURIFIER},0;0,AA:03,4601AB,0`,
    M9097: 'OK',
    M9093: 'OK',
    M9098: FAN,
    M9082: 'V1 2 A2 C3 Z1 E:"F"',
    M9033: 'V1 2 A3 H95 S0 E:"K"',
  }
  const test = createTestApp()
  ;({ told } = test)
  const connect: Model['connect'] = (machine, link) => {
    const accessories = accessoriesOf(machine, link, async (_address, line) => {
      said.push(line)
      // The first word picks the answer, so "M9064 B4" looks up M9064. A line without an entry is
      // answered with undefined, which the fan's commands accept.
      const answer = answers[line.split(' ')[0]]
      if (answer instanceof Error) throw answer
      return answer
    })
    return { accessories, read() {} } as Partial<Driver> as Driver
  }
  machine = createMachine({ id: 'ZZ1', info: MACHINE_INFO, connect } as Partial<Model> as Model, test.app)
  await machine.connect({ closed: link.signal, onLine() {} } as Partial<Link> as Link, {})
  await settled(machine.driver!.accessories!.refresh())
  said = []
})
afterEach(() => {
  link.abort()
  vi.useRealTimers()
})

/**
 * The task has begun by the time it is passed in, so its timers are run here before its result or
 * its error is handed on.
 */
async function settled<T>(task: T): Promise<T> {
  await vi.runAllTimersAsync()
  return task
}

test('one of each kind is linked; a link that fails can be tried again, and the search ends with its sheet', async () => {
  const onLinked = vi.fn()
  const scope = effectScope()
  // The scope stands in for a component: stopping it later is what ends the search.
  const pairing = scope.run(() => usePairing(machine, onLinked))!
  await settled(0)
  // The answer lists fan, purifier, fan; `found` has both fans in front.
  const [fan, otherFan, purifier] = pairing.found.value
  expect(pairing.isLinked(fan)).toBe(true)
  expect(pairing.isTaken(otherFan)).toBe(true)
  expect(pairing.isTaken(purifier)).toBe(false)
  said = []
  await pairing.link(fan)
  await pairing.link(otherFan)
  expect(said).toEqual([])

  answers.M9093 = 'FAIL'
  await settled(pairing.link(purifier))
  expect([...pairing.failed, pairing.current.value]).toEqual([purifier.id, undefined])
  answers.M9093 = 'OK'
  // From here on a purifier is listed, which linking looks for at its end before it counts as
  // done.
  answers.M9098 = `${FAN};${PURIFIER},1`
  await settled(pairing.link(purifier))
  expect(onLinked).toHaveBeenCalledTimes(1)
  expect(machine.info.purifier?.gear).toBe(3)
  scope.stop()
  expect(said.at(-1)).toBe('M9091 E0')
})

test('a fan can be set while a job runs, and shows only what it was told', async () => {
  const set = (id: string, value: unknown) =>
    settled(
      accessorySettings(machine, { isOpen: false, toggle() {} }).find((item) => item.id === id)!.attrs!.onUpdateValue!(
        value,
      ),
    )
  // The job's gear of 4 goes out as B4 once the fan is automatic, and as B3 once it is quiet. The
  // work mode has to come second, since its row exists only for an automatic fan.
  machine.update({ status: 'START_PROCESS', materialGears: { fan: 4 } })
  await set('fanControl', true)
  await set('fanWorkMode', true)
  expect(said).toEqual(['M9064 B-1', 'M9064 B4', 'M9064 B3'])
  expect(machine.info.fan).toMatchObject({ isAutomatic: true, isQuiet: true, gear: 2 })

  answers.M9064 = new Error('no network')
  await set('fanControl', false)
  expect(told).toEqual(['device.process.request_status_fail'])
  expect(machine.info.fan?.isAutomatic).toBe(true)
})
