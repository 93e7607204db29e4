import { expect, test, vi } from 'vitest'
import { chooseBar, type BarScene } from './pad/top-bar'
import { choosePage, StatusReactions } from './phone/flow'
import { mergeSteps, PROCESS_STATUS as STATUS } from './steps'

test("a model's steps are filled up from the page's, and of two handlers both run", () => {
  const calls: string[] = []
  const pause = (who: string) => () => calls.push(who)
  const component = { name: 'Bar', props: { title: String } }
  const page = [{ name: 'PROCESSING', placeholder: { header: { props: { status: 'a', onPause: pause('page') } } } }]
  const goto = vi.fn()
  expect(mergeSteps(page, [], { goto })).toBe(page)
  expect(mergeSteps(page, [{ name: 'CHECK' }, { name: 'PROCESSING' }], { goto })).toEqual([
    { name: 'CHECK' },
    { name: 'PROCESSING', placeholder: { header: { props: { status: 'a', onPause: expect.any(Function), goto } } } },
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

test('the phone changes its page only for a job that is its own', () => {
  const choose = (step: string, canUpdatePage: boolean, taskId = '', status?: string) =>
    choosePage({ step, shown: 'UPLOAD', canUpdatePage }, status, taskId)
  expect(choose('PROCESSING', true)).toBe('PROCESSING')
  expect(choose('PROCESSING', true, '', STATUS.CANCEL)).toBe('UPLOAD')
  expect(choose('of a model', true)).toBe('UPLOAD')
  expect(choose('PROCESSING', false)).toBe('PREVIEW')
  expect(choose('PROCESSING', false, 'task')).toBe('UPLOAD')
})

test('an older job is cancelled without leaving the page; the next cancel leaves it', () => {
  const reactions = new StatusReactions()
  const scene = { step: 'PREVIEW', shown: 'PREVIEW', canUpdatePage: false, isPageOpen: true, isConnected: true }
  // Its page was left with the browser's own button.
  expect(new StatusReactions().to(STATUS.READY, { ...scene, step: 'PROCESSING' })).toHaveLength(1)
  expect(reactions.to(STATUS.READY, scene)).toEqual(['cancel forgotten job'])
  expect(reactions.to(STATUS.CANCEL, scene)).toEqual(['report cancel'])
  const sent = { ...scene, step: 'PROCESSING', shown: 'PROCESSING', canUpdatePage: true }
  expect(reactions.to(STATUS.READY, sent)).toEqual([])
  expect(reactions.to(STATUS.CANCEL, sent)).toEqual(['report cancel', 'tell canceled', 'leave'])

  // The machine never told of the end of the older job.
  reactions.to(STATUS.READY, scene)
  reactions.onSending()
  expect(reactions.to(STATUS.CANCEL, sent)).toEqual(['report cancel', 'tell canceled', 'leave'])

  const lost = { ...sent, isConnected: false }
  expect(reactions.to(STATUS.DISCONNECT, lost)).toEqual(['tell disconnected'])
  expect(reactions.to(STATUS.DISCONNECT, { ...lost, shown: 'PREVIEW' })).toEqual([])
})

test.each<[Partial<BarScene>, string]>([
  [{ status: STATUS.PROCESSING }, 'cancel pause minimize'],
  [{ status: STATUS.PAUSE, isReady: true }, 'cancel - -'],
  [{ status: STATUS.PAUSE, isReturning: true }, 'cancel sending - -'],
  [{ status: STATUS.DRAIN }, '- - minimize'],
  [{ status: STATUS.IDLE, previous: STATUS.SENDING }, 'redo confirm -'],
  [{ status: STATUS.IDLE, previous: STATUS.SENDING, model: 'TK3', hasKey: true }, 'redo confirm -'],
  [{ status: STATUS.IDLE, previous: STATUS.SENDING, model: 'TK3', hasKey: false }, 'cancel sending - -'],
  [{ status: STATUS.CANCEL, previous: STATUS.DISCONNECT, model: 'HW1', isConnected: false }, '- confirm -'],
])('the bar of the pad for %o offers %s', (scene, offers) => {
  const bar = chooseBar({ status: '', model: 'TK2', isConnected: true, ...scene }, true)
  const { secondary = '-', primary = '-', canMinimize } = bar
  expect([secondary, primary, canMinimize ? 'minimize' : '-'].join(' ')).toBe(offers)
})
