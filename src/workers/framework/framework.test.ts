/*
 * Checks `WorkerBasic` and `WorkerPool` without real threads. `FakeWorker` stands in for the
 * browser's worker: it records what is posted to it and answers only when a test speaks for it.
 * Replies to `WorkerBasic` go through `say`, while replies to the pool go through the port that
 * came with the task. The static list `all` keeps the workers in the order they were started, so
 * an index into it tells whether a client kept its worker or took another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IDLE_TIME, WorkerBasic } from './worker-basic'
import { WorkerPool } from './worker-pool'

/** A worker that answers when the test says so. */
class FakeWorker extends EventTarget {
  static all: FakeWorker[] = []
  readonly messages: any[] = []
  ended = false

  constructor() {
    super()
    FakeWorker.all.push(this)
  }
  /**
   * The first transferred object is kept as the port, since the pool puts its reply port ahead of
   * any buffers.
   */
  postMessage(message: any, [port]: MessagePort[] = []) {
    this.messages.push({ ...message, port })
  }
  terminate() {
    this.ended = true
  }
  say(data: unknown) {
    // Dispatching is synchronous, so the client has settled the request by the time `say` returns.
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
}
const start = () => new FakeWorker() as unknown as Worker
/**
 * Turns a rejection into its message and a fulfilment into an empty string. It also handles the
 * rejection from the start, so none is left unhandled while the test goes on.
 */
const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => '',
    ({ message }) => message,
  )
/**
 * Replies over a real `MessageChannel` arrive later, so the test must give them real time. Under
 * fake timers this promise would stay pending until the clock is advanced.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve, 5))

// The list is static and would otherwise carry workers over, which would shift the indexes.
beforeEach(() => {
  FakeWorker.all = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('each request takes its own reply; a failure ends the worker, and the next request starts another', async () => {
  const client = new WorkerBasic(start)
  const heard = vi.fn()
  client.on('message', heard)
  const [first, second, third] = ['a', 'b', 'c'].map((type) => client.request({ type }))
  const [worker] = FakeWorker.all
  const [a, b] = worker.messages
  // A message without `reqId` settles nothing, even with the type "error"; it is passed on to
  // listeners.
  worker.say({ type: 'error', data: 'from nobody' })
  // The second request is answered before the first, so replies must be matched by `reqId` and not
  // by order.
  worker.say({ ...b, data: 2 })
  expect(await second).toBe(2)
  expect(heard.mock.calls).toEqual([[{ type: 'error', data: 'from nobody' }]])
  worker.say({ ...a, error: 'broken' })
  expect(await failure(first)).toBe('broken')
  expect(await failure(third)).toBe('worker did destroy')
  expect(worker.ended).toBe(true)
  const next = client.request({ type: 'd' })
  FakeWorker.all[1].say({ ...FakeWorker.all[1].messages[0], data: 4 })
  expect(await next).toBe(4)
  await expect(new WorkerBasic().request({ type: 'a' })).rejects.toThrow('worker is not define.')
})

test('a request waits as long as it was told', async () => {
  vi.useFakeTimers()
  const client = new WorkerBasic(start)
  const short = failure(client.request({ type: 'a' }, 8000))
  const long = failure(client.request({ type: 'b' }))
  // Only the first request has a limit. The second has a time-out of 0, which sets no timer, so it
  // waits until `destroy` rejects it.
  vi.advanceTimersByTime(8000)
  expect(await short).toBe('worker request error')
  client.destroy()
  expect(await long).toBe('worker did destroy')
})

test('an idle worker waits a while for the next request', async () => {
  vi.useFakeTimers()
  const client = new WorkerBasic(start, IDLE_TIME)
  const ask = async () => {
    const answer = client.request({ type: 'a' })
    const worker = FakeWorker.all.at(-1)!
    // The whole idle time passes while the request is open. The worker must survive this, because
    // a new request clears the idle timer.
    vi.advanceTimersByTime(IDLE_TIME)
    worker.say({ ...worker.messages.at(-1), data: 1 })
    expect(await answer).toBe(1)
  }
  await ask()
  // One millisecond before the end the same worker is still used; after the full time the third
  // request needs a second one.
  vi.advanceTimersByTime(IDLE_TIME - 1)
  await ask()
  expect(FakeWorker.all.map(({ ended }) => ended)).toEqual([false])
  vi.advanceTimersByTime(IDLE_TIME)
  await ask()
  expect(FakeWorker.all.map(({ ended }) => ended)).toEqual([true, false])
})

test('a pool runs as many tasks as it has workers, and keeps none for long when it is done', async () => {
  const pool = new WorkerPool(start, 3)
  const results = [0, 1, 2, 3, 4].map((n) => pool.executeTask({ type: 'double', params: [n] }))
  const setTimer = vi.spyOn(globalThis, 'setTimeout')
  const messages = () => FakeWorker.all.flatMap((worker) => worker.messages)
  expect(messages().map(({ params }) => params[0])).toEqual([0, 1, 2])
  // Tasks 0, 1 and 2 start at once. Finishing 0 frees a worker for 3 and finishing 1 frees one for
  // 4, so each message exists by the time the loop looks for it.
  for (let done = 0; done < 5; done++) {
    const { port, params, pid } = messages().find(({ params }) => params[0] === done)
    port.postMessage({ success: true, pid, data: params[0] * 2 })
    await turn()
  }
  expect(await Promise.all(results)).toEqual([0, 2, 4, 6, 8])
  expect(FakeWorker.all.map(({ ended }) => ended)).toEqual([false, false, false])
  // The timer's callback is run by hand to save five seconds; `turn` sets timers too, so the right
  // one is found by its time.
  const [end] = setTimer.mock.calls.find(([, time]) => time === IDLE_TIME)!
  end()
  expect(FakeWorker.all.map(({ ended }) => ended)).toEqual([true, true, true])
})

test('cancelling ends the worker, gives up what was asked for with it and lets others run', async () => {
  const pool = new WorkerPool(start, 1)
  const cancels: (() => void)[] = []
  // Both tasks of `mine` share this one function, and the pool compares it by identity to know
  // which waiting tasks belong together.
  const addCallback = (_type: string, cancel: () => void) => void cancels.push(cancel)
  const mine = [1, 2].map((n) => failure(pool.executeTask({ type: 'mine', params: [n], addCallback })))
  const other = pool.executeTask({ type: 'other', params: [] })
  // The pool has one worker, so only the first task has started and handed out its cancel
  // function.
  expect(cancels).toHaveLength(1)
  cancels[0]()
  // A second call must change nothing: the task is done, and the place already belongs to `other`.
  cancels[0]()
  expect(await Promise.all(mine)).toEqual(['cancel', 'cancel'])
  const [ended, running] = FakeWorker.all
  expect(ended.ended).toBe(true)
  expect(running.messages[0].type).toBe('other')
  // Without an `error` field the pool fulfils the task, here with null, even though `success` is
  // false.
  running.messages[0].port.postMessage({ success: false, data: null })
  expect(await other).toBeNull()
  const broken = failure(pool.executeTask({ type: 'broken', params: [] }))
  FakeWorker.all.at(-1)!.dispatchEvent(Object.assign(new Event('error'), { message: 'no script' }))
  expect(await broken).toBe('no script')
})
