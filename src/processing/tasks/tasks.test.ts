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
  expect((await tasks.readTaskList()).map(({ id, currentStatus, imgUrl }) => [id, currentStatus, imgUrl])).toEqual([
    ['b', 'START_PROCESS', 'x'],
    ['a', 'FINISH_PROCESS', undefined],
  ])
})

test('a machine that begins a job has ended the one before, though nobody has heard of it', async () => {
  const begin = (id: string, snCode: string) =>
    list.updateProcessInfo({ id, snCode, currentStatus: 'START_PROCESS', manualSet: false })
  for (const [id, snCode] of ['a1', 'b1', 'a2'].map((id) => [id, id[0]])) await begin(id, snCode)
  expect(list.taskList.processingTasks.map(({ id }) => id)).toEqual(['a2', 'b1'])
  expect(await list.getRunning('a')).toMatchObject({ id: 'a2' })
  await list.updateProcessInfo({ id: 'a2', currentStatus: 'CANCEL_PROCESS' })
  // What this machine does now comes from its own card.
  expect(await list.getRunning('a')).toBeUndefined()
  list = new TaskListManager(tasks)
  await list.start()
  expect(list.taskList.processingTasks.map(({ id }) => id)).toEqual(['b1'])
})

test('a machine that stays away loses its job after half an hour, until it is back at it', async () => {
  await list.start()
  await list.updateProcessInfo({ id: 'a', currentStatus: 'START_PROCESS', manualSet: false })
  await list.updateProcessInfo({ id: 'a', currentStatus: 'DISCONNECT', finishTime: '23.12.2026, 10:00:00' })
  await vi.advanceTimersByTimeAsync(29 * 60_000)
  expect(list.taskList.processingTasks).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  expect(list.taskList.processingTasks).toHaveLength(0)
  expect(records()[0].manualSet).toBe(true)
  await list.updateProcessInfo({ id: 'a', currentStatus: 'START_PROCESS' })
  expect([list.taskList.processingTasks.length, list.taskList.historyTasks.length]).toEqual([1, 0])
  expect(await list.getTaskById('a')).toMatchObject({ currentStatus: 'START_PROCESS', manualSet: false })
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

test('only the last job of a machine keeps its programs, and one that leaves the list keeps nothing', async () => {
  const disk = new Set<string>()
  const inFolder = (folder: string) => [...disk].filter((path) => path.startsWith(`${folder}/`))
  const disks = {
    ...files,
    exists: async (path: string) => (path.endsWith('Task.json') ? stored !== undefined : inFolder(path).length > 0),
    readdirSync: async (folder: string) => inFolder(folder).map((path) => path.slice(folder.length + 1)),
    removeSync: async (path: string) => [path, ...inFolder(path)].forEach((each) => disk.delete(each)),
  }
  const shown = 'S1-3'
  tasks = new TaskManager(
    disks,
    () => '/data',
    () => [shown],
  )
  const left = () => [...disk].map((path) => path.replace('/data/task/', ''))
  async function work(snCode: string, id: string) {
    for (const name of ['job.json', 'gcode.txt']) disk.add(`/data/task/${id}/${name}`)
    await tasks.updateTask({ id, snCode, currentStatus: 'START_PROCESS', manualSet: false })
    // Nobody hears of the end of the first job.
    if (id !== 'S1-1') await tasks.updateTask({ id, currentStatus: 'FINISH_PROCESS' })
  }
  await work('S2', 'S2-1')
  for (const id of ['S1-1', 'S1-2', shown, 'S1-4']) await work('S1', id)
  const whole = (id: string) => [`${id}/job.json`, `${id}/gcode.txt`]
  expect(left()).toEqual([...whole('S2-1'), 'S1-1/job.json', 'S1-2/job.json', ...whole(shown), ...whole('S1-4')])
  for (let i = 5; i <= 20; i++) await work('S1', `S1-${i}`)
  expect(left().some((path) => path.startsWith('S2-1'))).toBe(false)
})

test('a list that cannot be read just now is not written over', async () => {
  stored = JSON.stringify([{ id: 'kept' }])
  isReadable = false
  await expect(tasks.updateTask({ id: 'new', currentStatus: 'START_PROCESS' })).rejects.toThrow('no host')
  isReadable = true
  await tasks.updateTask({ id: 'new', currentStatus: 'START_PROCESS' })
  expect(records().map(({ id }) => id)).toEqual(['new', 'kept'])
})
