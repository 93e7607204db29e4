import { ref, shallowRef } from 'vue'
import { DeviceExt } from '@/extension-framework'
import { drawMachine } from '@/exts/tk/pictures'

type Start = (run: () => unknown) => Promise<unknown>

/** A machine that exists in the page only. It does what it is told at once, and works when someone says so. */
class Machine extends DeviceExt {
  /** Ends the sending; until then the file travels. */
  finishSending: () => void = () => undefined
  deviceCmdParsing() {}

  async uploadGCode(start: Start, _refuse: unknown, { onProgress }: { onProgress(fraction: number): void }) {
    await start(async () => {
      onProgress(0.42)
      await new Promise<void>((done) => (this.finishSending = done))
      onProgress(1)
    })
  }
  cancelUploadGCode = async () => this.finishSending()
  async cancelProcessing(start: Start) {
    await start(() => this.report('CANCEL_PROCESS'))
  }
  async pauseProcessing(start: Start) {
    await start(() => this.report('PAUSE_PROCESS'))
  }
  restartProcessing = async (tell: () => void) => tell()
  startWalkBorder = async () => {
    this.emit('UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE', true)
    this.report('FRAME_WORKING')
  }
  override stopWalkBorder = async () => {
    this.emit('UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE', false)
    this.report('IDLE')
  }
  override estimatedTime = async () => 754

  report(currentStatus: string) {
    this.deviceInfo = { currentStatus }
  }
}

const paths = (id = '') => ({ id, gcodePath: '/task/gcode', gcode: '/task/gcode', borderPath: '/task/border' })

/** What the page asked of the application around it. */
export const asked = shallowRef<string[]>([])
const ask = (what: string) => void (asked.value = [...asked.value, what])

export function createMachine(id: string, query: Record<string, string>) {
  const route = ref({ path: '/process', name: 'process', query })
  const models = new Map<unknown, object>()
  const noop = () => undefined
  const appContext = {
    utils: {
      taskManager: { tempTask: paths(), getTask: () => paths(), createTask: () => paths('1'), checkTaskExist: noop },
      taskListManager: { updateProcessInfo: noop, getTaskById: noop, getValueByTaskId: noop },
    },
    router: { currentRoute: route, back: () => ask('back'), replace: noop },
    useViewModel<T extends object>(type: new () => T): T {
      if (!models.has(type)) models.set(type, new type())
      return models.get(type) as T
    },
    info: {},
    formatMsg: (key: string) => key,
    getDomain: () => ({ client: { getUrl: (path: string) => path } }),
    unSupportMode: () => false,
    showPreviewPathDialog: noop,
    showMessage: ({ key }: { key: string }) => ask(key),
    sensorsTrack: (name: string, data: object) => ask(`${name} ${JSON.stringify(data)}`),
  }
  const fileHelper = {
    exists: async () => true,
    getFileSize: async () => 1,
    copy: noop,
    readGcode: async () => 'G1',
    deleteDictory: async () => '',
  }
  const logger = { debug: noop, log: noop, info: noop, warn: noop, error: console.warn }
  const look = { label: id, accent: '#3d7bff' }
  const machine = new Machine(
    {
      id,
      name: id,
      protocols: {},
      process: {},
      processingArea: { base: { width: 400, height: 400 }, data: [] },
      cover: drawMachine(look),
      readyImg: drawMachine({ ...look, scene: 'button' }),
      walkBorderReadyImg: drawMachine({ ...look, scene: 'ready' }),
    },
    { appContext, deviceContext: { logger, fileHelper, deviceService: {}, openNative: {} } } as never,
  )
  machine.pageViewConfig.isPreviewWalkBorderButtonShow = true
  machine.processing.state.isShowCountTime = false
  machine.processing.calculateGCode = async () =>
    query.nothing ? undefined : { code: '/task/gcode', preViewPath: '', processingMode: 'LASER_PLANE' }
  machine.processing.checkProcess = async () => ({ checkStatus: true, msg: '' })
  machine.processing.walkBorder = machine.startWalkBorder
  machine.dataParser = {}
  machine.dataSource = { mode: 'LASER_PLANE', currentDeviceData: { mode: 'LASER_PLANE', data: {} } }
  machine.connected = true
  machine.deviceInfo = { snCode: '1', connected: true, currentStatus: 'IDLE' }
  return machine
}
