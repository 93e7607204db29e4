import { expect, test, vi } from 'vitest'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Model, Status } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import type { Job } from './job'
import { followJob } from './job-monitor'
import { progressOf } from './job-progress'
import { resumeRest } from './resume-rest'

vi.useFakeTimers()

const MINUTE = 60_000
const begun = (minutes: number) => ({ currentStatus: 'START_PROCESS', finishedAt: Date.now() - minutes * MINUTE })
const finished = { currentStatus: 'FINISH_PROCESS', timeUse: 20_000 }

/** Two runs of a minute each. */
const runs = [{ seconds: 60 }, { seconds: 60 }]

/** An application whose list of tasks holds this one, for as many machines as its pages make. */
function begin(task: object, about: object) {
  const { app } = createTestApp({
    tasks: { last: async () => ({ id: 'a', ...task }), report: () => undefined },
    files: { exists: async () => true, readText: async () => JSON.stringify({ id: 'a', runs, ...about }) },
  })
  const model = { info: { ...MACHINE_INFO, status: 'IDLE', taskId: 'a' }, traits: {}, job: { countsDown: () => true } }
  return () => createMachine(model as unknown as Model, app)
}

test.each<[string, task: object, job: object, done?: object, told?: Status]>([
  ['after its first run', finished, { sent: 0 }, { 0: 40 }],
  ['after its last run', finished, { sent: 1, done: { 0: 40 } }],
  ['that the user has left', { ...finished, manualSet: true }, { sent: 0 }],
  ['whose second run was cancelled', { currentStatus: 'CANCEL_PROCESS' }, { sent: 1, done: { 0: 40 } }, { 0: 40 }],
  ['whose first run was cancelled', { currentStatus: 'CANCEL_PROCESS' }, { sent: 0 }],
  ['whose first run has ended unheard', begun(2), { sent: 0 }, { 0: 60 }],
  ['whose first run has ended sooner than it should', begun(0.5), { sent: 0 }, { 0: 60 }, 'FINISH_PROCESS'],
  ['whose machine was switched off meanwhile', begun(0.5), { sent: 0 }],
])('a job %s', async (_, task, about, done, told = 'IDLE') => {
  const machine = begin(task, about)()
  machine.update({ status: told })
  await resumeRest(machine)
  const { job, status } = progressOf(machine)
  expect([job?.done, status]).toEqual([done, done && 'FINISH_PROCESS'])
})

test.each([
  ['FINISH_PROCESS', { 0: 0 }],
  ['CANCEL_PROCESS', undefined],
])(
  'a page that is loaded anew at once knows the end of a run as %s, which the list does not yet',
  async (end, done) => {
    const createPage = begin(begun(2), { sent: 0 })
    const machine = createPage()
    followJob(machine, { id: 'a', form: {}, elements: [], runs } as unknown as Job)
    machine.update({ status: 'START_PROCESS' })
    machine.update({ status: end as Status })
    const next = createPage()
    await resumeRest(next)
    expect(progressOf(next).job?.done).toEqual(done)
  },
)
