import { expect, test } from 'vitest'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Model } from '../machine/model'
import { createTestHost } from '../machine/test-host'
import { progressOf } from './job-progress'
import { resumeRest } from './resume-rest'

const MINUTE = 60_000
const begun = (minutes: number) => ({ currentStatus: 'START_PROCESS', finishedAt: Date.now() - minutes * MINUTE })
const finished = { currentStatus: 'FINISH_PROCESS', timeUse: 20_000 }

/** Two runs of a minute each. */
test.each<[string, task: object, job: object, done?: object]>([
  ['after its first run', finished, { sent: 0 }, { 0: 40 }],
  ['after its last run', finished, { sent: 1, done: { 0: 40 } }],
  ['that the user has left', { ...finished, manualSet: true }, { sent: 0 }],
  ['whose second run was cancelled', { currentStatus: 'CANCEL_PROCESS' }, { sent: 1, done: { 0: 40 } }, { 0: 40 }],
  ['whose first run was cancelled', { currentStatus: 'CANCEL_PROCESS' }, { sent: 0 }],
  ['whose first run has ended unheard', begun(2), { sent: 0 }, { 0: 60 }],
  ['whose machine was switched off meanwhile', begun(0.5), { sent: 0 }],
])('a job %s', async (_, task, about, done) => {
  const runs = [{ seconds: 60 }, { seconds: 60 }]
  const { host } = createTestHost({
    tasks: { last: async () => ({ id: 'a', ...task }) },
    files: { exists: async () => true, readText: async () => JSON.stringify({ id: 'a', runs, ...about }) },
  })
  const model = { info: { ...MACHINE_INFO, status: 'IDLE', taskId: 'a' }, job: { countsDown: () => true } }
  const machine = createMachine(model as unknown as Model, host)
  await resumeRest(machine)
  const { job, status } = progressOf(machine)
  expect([job?.done, status]).toEqual([done, done && 'FINISH_PROCESS'])
})
