import { expect, test, vi } from 'vitest'
import { chooseBar, type BarScene } from './pad/top-bar'
import { mergeSteps, PROCESS_STATUS as STATUS } from './steps'

test("a model's steps are filled up from the page's, and of two handlers both run", () => {
  const calls: string[] = []
  const pause = (who: string) => () => calls.push(who)
  const component = { name: 'Bar', props: { title: String } }
  // Machines and jobs know of each other.
  const machine: Record<string, unknown> = {}
  machine.self = machine
  const props = { machine, status: 'a', onPause: pause('page') }
  const page = [{ name: 'PROCESSING', placeholder: { header: { props } } }]
  const goto = vi.fn()
  expect(mergeSteps(page, [], { goto })).toBe(page)
  expect(mergeSteps(page, [{ name: 'CHECK' }, { name: 'PROCESSING' }], { goto })).toEqual([
    { name: 'CHECK' },
    {
      name: 'PROCESSING',
      placeholder: { header: { props: { machine, status: 'a', onPause: expect.any(Function), goto } } },
    },
  ])

  const own = { component, props: { status: 'b', goto: 'mine', onPause: pause('model') } }
  const [merged] = mergeSteps(page, [{ name: 'PROCESSING', placeholder: { header: own } }], { goto })
  const { header } = merged.placeholder!
  expect(header!.component).toBe(component)
  expect(header!.props).toMatchObject({ status: 'b' })
  for (const name of ['onPause', 'goto']) (header!.props![name] as () => void)()
  expect(calls).toEqual(['page', 'model'])
  expect(goto).toHaveBeenCalled()
})

test.each<[Partial<BarScene>, string]>([
  [{ status: STATUS.PROCESSING }, 'cancel pause minimize'],
  [{ status: STATUS.PAUSE, isReady: true }, 'cancel - -'],
  [{ status: STATUS.PAUSE, isReturning: true }, 'cancel sending - -'],
  [{ status: STATUS.DRAIN }, '- - minimize'],
  [{ status: STATUS.PROCESSED, hasMoreRuns: true }, 'give up - -'],
  [{ status: STATUS.IDLE, previous: STATUS.SENDING }, 'redo confirm -'],
  [{ status: STATUS.CANCEL, previous: STATUS.DISCONNECT, isConnected: false }, '- confirm -'],
])('the bar of the pad for %o offers %s', (scene, offers) => {
  const bar = chooseBar({ status: '', isConnected: true, ...scene }, true)
  const { secondary = '-', primary = '-', canMinimize } = bar
  expect([secondary, primary, canMinimize ? 'minimize' : '-'].join(' ')).toBe(offers)
})
