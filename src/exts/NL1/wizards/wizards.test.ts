// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { createMachine, modal, type Link } from '@lathmere/framework'
import { setLayout } from '@/kit'
import { createTestApp } from '@/extension-framework/machine/test-app'
import { model } from '..'
import type { Nl1, Nl1Driver } from '../info'
import BladeWizard from './BladeWizard.vue'

/**
 * What the fake driver, the toasts and the tip modal are asked for, in order. Tests compare the
 * whole list, so an extra call fails them as well.
 */
let done: unknown[]
let refused: string[]
let machine: Nl1
/**
 * Aborting this is how a test loses the connection.
 */
let link: AbortController
let page: HTMLElement
const isClosed = vi.fn()

function connect(told: Partial<Nl1['info']>): Promise<void> {
  link = new AbortController()
  return machine.connect({ closed: link.signal, onLine() {} } as Partial<Link> as Link, told)
}

const act = (name: string) => async (about?: unknown) => {
  // Thrown before anything is noted, so a refused call leaves no trace in done.
  if (refused.includes(name)) throw new Error(name)
  // The blade's base is noted by its value, which is how 21 and 22.3 get into the lists below.
  done.push(name === 'setBladeBase' ? about : name)
}

// jsdom has no places to scroll to.
Element.prototype.scrollTo = () => undefined

beforeEach(async () => {
  ;[done, refused] = [[], []]
  isClosed.mockClear()
  setLayout('phone')
  vi.spyOn(modal, 'showTipModal').mockImplementation((() => done.push('told')) as never)
  const driver = {
    isFree: async () => true,
    sendTest: act('test'),
    setBladeBase: act('setBladeBase'),
    stop: act('stop'),
  }
  const { app } = createTestApp({ showToast: (key: string) => done.push(key) })
  // The model's own handlers are left out, so that they add nothing to what the wizard does.
  machine = createMachine({ ...model, connect: () => driver as unknown as Nl1Driver, on: {} }, app)
  await connect({})
  page = document.createElement('div')
  createApp(() => h(BladeWizard, { machine, onClosed: isClosed }))
    .directive('q-tooltip', {})
    .mount(page)
})

/**
 * The whole text must match, so 'C' doesn't find 'C4'. A button that isn't there yet makes the
 * click throw, and vi.waitFor then tries again.
 */
const button = (name: string) => [...page.querySelectorAll('button')].find((each) => each.textContent?.trim() === name)!
const leave = () => page.querySelector<HTMLElement>('header button')!.click()
const untilDone = (...all: unknown[]) => vi.waitFor(() => expect(done).toEqual(all))

test('the line that the user chooses sets the blade; what the machine does after its test changes nothing', async () => {
  button('device.common.next_step').click()
  // The base is set to 21 before the test is sent.
  await untilDone(21, 'test')
  for (const status of ['BEFORE_START', 'START_PROCESS', 'FINISH_PROCESS', 'SLEEP'] as const) {
    machine.update({ status })
    // Vue runs its watchers in a later microtask. Without this pause the changes would merge, and
    // only the last status would be seen.
    await Promise.resolve()
  }
  await vi.waitFor(() => button('C').click())
  await vi.waitFor(() => button('C4').click())
  refused = ['setBladeBase']
  await vi.waitFor(() => expect(button('device.common.ok').disabled).toBe(false))
  button('device.common.ok').click()
  // The refused attempt adds its message but no value, and the wizard stays open for another try.
  await untilDone(21, 'test', 'device.setting.cut_press_fail')
  refused = []
  await vi.waitFor(() => expect(button('device.common.ok').disabled).toBe(false))
  button('device.common.ok').click()
  await untilDone(21, 'test', 'device.setting.cut_press_fail', 22.3, 'device.setting.cut_press_ok')
  await vi.waitFor(() => expect(isClosed).toHaveBeenCalled())
})

test('a test that ends while its machine is lost has a result', async () => {
  button('device.common.next_step').click()
  await untilDone(21, 'test')
  machine.update({ status: 'START_PROCESS' })
  await Promise.resolve()
  link.abort()
  await Promise.resolve()
  // The machine was working when the link broke and is idle when it returns, so the end of the
  // test was never reported as a change of its own.
  await connect({ status: 'IDLE' })
  await vi.waitFor(() => button('C').click())
  expect(done).toEqual([21, 'test'])
})

test('who leaves while the machine has the test, or gets it, stops it', async () => {
  button('device.common.next_step').click()
  // Not awaited after the click: the test may still be on its way, yet the stop has to come after
  // it.
  leave()
  await untilDone(21, 'test', 'stop', 'told')
})

test('a machine that pauses its test gives it up', async () => {
  button('device.common.next_step').click()
  await untilDone(21, 'test')
  machine.update({ status: 'START_PROCESS' })
  await Promise.resolve()
  machine.update({ status: 'PAUSE_PROCESS' })
  await untilDone(21, 'test', 'stop', 'told')
  expect(isClosed).toHaveBeenCalled()
})
