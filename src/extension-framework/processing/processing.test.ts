import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DeviceExt } from '../core/device-ext'
import type { ExtensionConfig } from '../core/types'
import { PROCESSING_STEP_NAMES as STEP } from './job-state'
import { checkDistances } from './distance-checks'

type Start = (run: () => unknown) => Promise<unknown>

class Machine extends DeviceExt {
  send: () => Promise<unknown> = async () => 'ok'
  refusal = ''
  answersCancel = true
  deviceCmdParsing() {}
  async uploadGCode(start: Start, refuse: (name: string) => void) {
    if (this.refusal) return refuse(this.refusal)
    await start(() => this.send())
  }
  cancelUploadGCode = async () => 'ok'
  cancelProcessing = (start: Start) => start(() => (this.answersCancel ? 'ok' : new Promise(() => undefined)))
  pauseProcessing = this.cancelProcessing
  report(currentStatus: string) {
    this.deviceInfo = { currentStatus }
  }
}

const files = new Set(['/task/gcode.txt', '/task/border.txt'])
const told: string[] = []
let machine: Machine

function createMachine(config: Partial<ExtensionConfig> = {}, id = 'TK1') {
  const fileHelper = {
    exists: async (path: string) => files.has(path),
    copy: async (_from: string, to: string) => files.add(to),
    cancelUploadGcode: async () => told.push('native upload cancelled'),
    emptyAppDirSync: async () => undefined,
  }
  const paths = (taskId: string) => ({
    id: taskId,
    get gcodePath() {
      return `/task/${this.id && `${this.id}/`}gcode.txt`
    },
    get gcode() {
      return this.gcodePath
    },
    get borderPath() {
      return `/task/${this.id && `${this.id}/`}border.txt`
    },
  })
  let task = paths('')
  const taskManager = {
    get tempTask() {
      return paths('')
    },
    getTask: () => task,
    createTask: () => (task = paths(`app_${id}_1_${files.size}`)),
    checkTaskExist: () => undefined,
  }
  const taskListManager = { updateProcessInfo: () => undefined, getTaskById: () => undefined }
  const noop = () => undefined
  const appContext = {
    utils: { taskManager, taskListManager },
    showMessage: ({ key }: { key: string }) => told.push(key),
    sensorsTrack: (_name: string, { status }: { status: string }) => told.push(status),
    formatMsg: (key: string) => key,
  }
  const deviceContext = {
    logger: { debug: noop, log: noop, info: noop, warn: noop, error: noop },
    fileHelper,
    deviceService: {},
  }
  return new Machine(
    {
      id,
      name: id,
      protocols: {},
      process: {
        processingStateMap: { 'M-run': 'START_PROCESS', 'M-wait': 'BEFORE_START', 'M-end': 'FINISH_PROCESS' },
      },
      processingArea: { base: { width: 400, height: 400 }, data: [] },
      ...config,
    },
    { appContext, deviceContext } as never,
  )
}

beforeEach(() => {
  vi.useFakeTimers()
  told.length = 0
  machine = createMachine()
  machine.deviceInfo = { snCode: '1', connected: true, currentStatus: 'IDLE' }
  machine.dataParser = { processingModeData: {} }
})
afterEach(() => vi.useRealTimers())

const upload = () =>
  machine.processing.uploadGCode(
    () => undefined,
    () => undefined,
  )

test('a job goes from the upload to its end, whatever the last one still reports', async () => {
  const { processing } = machine
  processing.state.totalTime = 60
  let finishSending!: (value: unknown) => void
  machine.send = () => new Promise((resolve) => (finishSending = resolve))
  const sending = upload()
  await vi.advanceTimersByTimeAsync(0)
  expect(processing.state.stepName).toBe(STEP.UPLOAD)
  machine.report('M-end')
  expect(processing.state.stepName).toBe(STEP.UPLOAD)
  finishSending('ok')
  await sending
  expect(machine.hasUploadGcode).toBe(true)
  expect(files.has(`/task/${processing.taskId}/border.txt`)).toBe(true)
  machine.report('M-wait')
  expect(processing.state).toMatchObject({ stepName: STEP.PROCESSING, showReadyPop: true })
  machine.report('M-run')
  await vi.advanceTimersByTimeAsync(5000)
  expect(processing.state).toMatchObject({ showReadyPop: false, isDeviceInProcessing: true })
  expect(processing.state.timeUse).toBeGreaterThanOrEqual(4900)
  // The machine takes no other one, and this one is still followed.
  machine.refusal = 'busy'
  await expect(upload()).rejects.toThrow('checkError')
  expect(processing.shouldReserveProcess()).toBe(true)
  machine.report('M-end')
  const { timeUse } = processing.state
  await vi.advanceTimersByTimeAsync(5000)
  expect(processing.state).toMatchObject({ stepName: STEP.FINISH, timeUse })
  expect(told).toContain('success')
})

test('an upload ends where it began when a check refuses, the machine is lost or the program is missing', async () => {
  const { processing } = machine
  const isAtStart = () => {
    expect(processing.state.stepName).toBe(STEP.PREVIEW)
    expect([machine.hasUploadGcode, processing.triggerMonitoring, processing.taskId]).toEqual([false, false, ''])
    expect(machine.listenerCount('disconnect')).toBe(0)
  }
  machine.refusal = 'flammability'
  await expect(upload()).rejects.toThrow('checkError')
  isAtStart()

  machine.refusal = ''
  let finishSending!: (value: unknown) => void
  machine.send = () => new Promise((resolve) => (finishSending = resolve))
  const lost = expect(upload()).rejects.toThrow('disconnect')
  await vi.advanceTimersByTimeAsync(0)
  machine.emit('disconnect')
  await lost
  finishSending('too late')
  await vi.advanceTimersByTimeAsync(0)
  isAtStart()
  expect(told).toContain('native upload cancelled')

  files.delete('/task/gcode.txt')
  await expect(upload()).rejects.toThrow('missing')
  isAtStart()
  files.add('/task/gcode.txt')
})

test('an upload that is cancelled leaves nothing that could still start', async () => {
  const { processing } = machine
  let fail!: (reason: Error) => void
  machine.send = () => new Promise((_, reject) => (fail = reject))
  machine.cancelUploadGCode = async () => {
    fail(new Error('cancelled'))
    return 'ok'
  }
  const sending = expect(upload()).rejects.toThrow('cancelled')
  await vi.advanceTimersByTimeAsync(0)
  await processing.cancelUploadGCode()
  await vi.advanceTimersByTimeAsync(3000)
  await sending
  machine.report('M-run')
  expect(processing.state).toMatchObject({ stepName: STEP.PREVIEW, isDeviceInProcessing: false })
  expect([machine.hasUploadGcode, processing.taskId, vi.getTimerCount()]).toEqual([false, '', 0])
})

test('cancelling ends the job on the screen, pausing does not; both say when the machine did not confirm', async () => {
  await upload()
  machine.report('M-wait')
  machine.report('M-run')
  machine.answersCancel = false
  const pausing = machine.processing.pauseProcess()
  await vi.advanceTimersByTimeAsync(3000)
  await pausing
  expect(machine.processing.state).toMatchObject({ isProcessingPaused: false, pauseProcessingLoading: false })
  expect(told).toContain('device.process.request_status_fail')
  const cancelling = machine.processing.cancelProcess()
  await vi.advanceTimersByTimeAsync(3000)
  await cancelling
  expect(machine.processing.state).toMatchObject({ isProcessingCanceled: true, cancelProcessingLoading: false })
  expect(told).toContain('device.process.cancel_not_confirmed')
  machine.report('M-end')
  expect(machine.processing.state.isProcessingFinished).toBe(false)
})

test('leaving the page before the job is sent sends nothing', async () => {
  const send = vi.fn(async () => 'ok')
  machine.send = send
  machine.processing.setRouterBack(true)
  await upload()
  expect(send).not.toHaveBeenCalled()
  expect(told).not.toContain('success')
})

test('a paused job found at a reconnection counts down from where it stood', async () => {
  machine = createMachine({ countTimeModes: ['LASER_PLANE'], process: {} })
  const { processing } = machine
  processing.state.totalTime = 600
  machine.deviceInfo = { currentStatus: 'PAUSE_PROCESS' }
  await processing.setStartTime(120, 'task')
  expect(processing.state.timeUse).toBe(480_000)
  machine.deviceInfo = { currentStatus: 'START_PROCESS' }
  await processing.startTimer()
  await vi.advanceTimersByTimeAsync(1000)
  expect(processing.state.timeUse).toBeCloseTo(479_000, -3)
})

test('a preparation that is replaced or takes too long opens nothing', async () => {
  let give!: (data: unknown[]) => void
  const getCanvasData = () => new Promise((resolve) => (give = resolve))
  machine.fileHelper.deleteDictory = async () => undefined
  machine.dataSource = {
    currentDeviceData: { mode: 'LASER_PLANE' },
    canvasManager: { canvas: { getCanvasData } },
  }
  machine.processing.parseData = async () => undefined
  const first = machine.processing.checkProcess('process')
  const giveFirst = give
  const second = machine.processing.checkProcess('process')
  giveFirst([])
  expect(await first).toEqual({ checkStatus: false, msg: '' })
  expect(machine.reactiveData.processing.visible).toBe(false)
  const giveSecond = give
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await second).toEqual({ checkStatus: false, msg: '' })
  expect(told).toEqual(['device.process.gcode_upload_fail'])
  giveSecond([])
  await vi.advanceTimersByTimeAsync(0)
  expect(machine.reactiveData.processing.visible).toBe(false)

  // Questions to the user may stay open as long as they like.
  machine.intoProcessing = async () => {
    await new Promise((resolve) => setTimeout(resolve, 300_000))
    return machine.processing.intoProcessing()
  }
  const third = machine.processing.checkProcess('process')
  give([])
  await vi.advanceTimersByTimeAsync(300_000)
  expect((await third).checkStatus).toBe(true)
  expect(machine.reactiveData.processing.visible).toBe(true)
})

test.each([
  ['NL1', 'KNIFE_CUT', {}, ''],
  ['NL1', 'LASER_PLANE', {}, 'Thickness'],
  ['NL1', 'LASER_PLANE', { thickness: 0 }, ''],
  ['NL3', 'LASER_PLANE', { focalLength: 3 }, 'Focal'],
  ['HW2', 'LASER_CYLINDER', { focalLength: 3, rotaryAttachmentType: 'roller' }, ''],
  ['HW2', 'LASER_CYLINDER', { focalLength: 3, rotaryAttachmentType: 'catch' }, 'Catch'],
  ['TK1', 'LASER_PLANE', {}, ''],
])('%s in %s with %o lacks "%s"', (model, mode, data, lacking) => {
  const check = () => checkDistances(model, mode, data)
  if (lacking) expect(check).toThrow(lacking)
  else expect(check).not.toThrow()
})
