import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TaskListManager } from './task-list-manager'
import { TaskManager, type TaskRecord } from './task-manager'

let stored: string | undefined
let isReadable = true
const folders = new Set<string>()
const files = {
  exists: async () => stored !== undefined,
  writeJSON: async (_path: string, value: unknown) => {
    stored = JSON.stringify(value)
  },
  readdirSync: async () => [...folders],
  removeSync: async (path: string) => folders.delete(path.split('/').pop()!),
  readText: async () => (isReadable ? stored! : Promise.reject(new Error('no host'))),
  write: async () => undefined,
}
let tasks: TaskManager
let list: TaskListManager
const records = (): TaskRecord[] => JSON.parse(stored ?? '[]')

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  stored = undefined
  folders.clear()
  tasks = new TaskManager(files, () => '/data')
  list = new TaskListManager(tasks)
})
afterEach(() => {
  list.clearInterval()
  vi.useRealTimers()
})

test('a job from its start to the history', async () => {
  const start = { id: 'a', currentStatus: 'START_PROCESS', manualSet: false, totalTime: 60, imgUrl: 'x' }
  await Promise.all([list.updateProcessInfo(start), list.updateProcessInfo({ ...start, id: 'b' })])
  await list.updateProcessInfo({ id: 'a', timeUse: 5000, totalTime: 0, currentStatus: 'PAUSE_PROCESS' })
  await list.updateProcessInfo({ id: 'unknown', currentStatus: 'PAUSE_PROCESS' })
  expect(list.taskList.processingTasks.map(({ id }) => id)).toEqual(['b', 'a'])
  expect(list.taskList.processingTasks[1]).toMatchObject({ timeUse: 5000, totalTime: 60 })
  // Whoever starts anew finds it as it was left.
  expect(await list.getValueByTaskId('a', 'currentStatus')).toBe('PAUSE_PROCESS')
  const finishing = list.updateProcessInfo({ id: 'a', currentStatus: 'FINISH_PROCESS' })
  expect(list.taskList.historyTasks).toEqual([])
  await vi.advanceTimersByTimeAsync(300)
  await finishing
  expect(list.taskList.historyTasks.map(({ id }) => id)).toEqual(['a'])
  expect((await tasks.readTaskList()).map(({ id, currentStatus }) => [id, currentStatus])).toEqual([
    ['b', 'START_PROCESS'],
    ['a', 'FINISH_PROCESS'],
  ])
})

test('a machine that stays away loses its job after half an hour', async () => {
  await list.start()
  await list.updateProcessInfo({ id: 'a', currentStatus: 'START_PROCESS', manualSet: false })
  await list.updateProcessInfo({ id: 'a', currentStatus: 'DISCONNECT', finishTime: '23.12.2026, 10:00:00' })
  await vi.advanceTimersByTimeAsync(29 * 60_000)
  expect(list.taskList.processingTasks).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  expect(list.taskList.processingTasks).toHaveLength(0)
  expect(records()[0].manualSet).toBe(true)
})

test('a job that cannot be resumed is over, though only the last report says so', async () => {
  await tasks.updateTask({ id: 'a', currentStatus: 'START_PROCESS', manualSet: false })
  await tasks.updateTask({ id: 'a', currentStatus: 'DISCONNECT', manualSet: false, cannotReconnect: true })
  await list.start()
  expect(list.taskList.processingTasks).toEqual([])
})

test('folders go when the list no longer names them, but not when it cannot be read', async () => {
  const day = 24 * 60 * 60 * 1000
  vi.setSystemTime(day + 100)
  // The last one was sent a moment ago, and may wait for its machine's button.
  const waiting = `phone_TK2_S1_${day}`
  folders.add('phone_TK2_S1_1').add('phone_TK2_S1_2').add('originalData').add(waiting)
  stored = '{damaged'
  await list.start()
  expect(folders.size).toBe(4)
  stored = JSON.stringify([{ id: 'phone_TK2_S1_1' }])
  await list.start()
  expect([...folders]).toEqual(['phone_TK2_S1_1', 'originalData', waiting])
})

test('a list that cannot be read just now is not written over', async () => {
  stored = JSON.stringify([{ id: 'kept' }])
  isReadable = false
  await expect(tasks.updateTask({ id: 'new', currentStatus: 'START_PROCESS' })).rejects.toThrow('no host')
  isReadable = true
  await tasks.updateTask({ id: 'new', currentStatus: 'START_PROCESS' })
  expect(records().map(({ id }) => id)).toEqual(['new', 'kept'])
})
