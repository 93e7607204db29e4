import { expect, test } from 'vitest'
import type { Status } from '@lathmere/framework'
import { nextState, stateOf } from './words'

test.each<[before: Status, type: string, info: string | object, after: Status | undefined]>([
  ['IDLE', 'WORK_STARTED', 'framing', 'FRAME_WORKING'],
  ['FRAME_WORKING', 'WORK_STOPED', 'framing', 'IDLE'],
  ['FRAME_WORKING', 'WORK_PREPARED', 'working', 'BEFORE_START'],
  // The outline of a job that is there already says nothing of the job.
  ['BEFORE_START', 'WORK_STARTED', 'framing', undefined],
  ['BEFORE_START', 'WORK_FINISHED', 'framing', undefined],
  ['HEAT_STARTED', 'WORK_STOPED', 'framing', undefined],
  ['BEFORE_START', 'HEAT_STARTED', 'working', 'HEAT_STARTED'],
  ['START_PROCESS', 'WORK_STOPED', 'working', 'CANCEL_PROCESS'],
  ['START_PROCESS', 'MODE_CHANGE', { taskId: 'working' }, undefined],
])('%s and then %s of "%s"', (before, type, info, after) => {
  expect(nextState(before, { type, info: info as string })).toBe(after)
})

test.each([
  [{ mode: 'P_IDLE', des: 'frame', subMode: '' }, 'IDLE'],
  [{ mode: 'Work', des: 'frameExt', subMode: 'working' }, 'FRAME_WORKING'],
  [{ mode: 'Work', des: '', subMode: 'workPause' }, 'PAUSE_PROCESS'],
  [{ mode: 'Work', des: '', subMode: 'HEAT_STARTED' }, 'HEAT_STARTED'],
  // It works at something that nobody here knows.
  [{ mode: 'Work', des: '', subMode: 'workNew' }, 'START_PROCESS'],
])('a machine that is asked says %o', (record, state) => {
  expect(stateOf(record)).toBe(state)
})
