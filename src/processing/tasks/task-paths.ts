/** The platforms that may have made a task's folder. */
export const TASK_PLATFORM = { PHONE: 'phone', PAD: 'pad' } as const

/** A task's id names a folder; ids and serial numbers come from machines. */
const isPlainName = (name: string): boolean => !/[/\\]|\.\./.test(name)

const relative = (name: string) => ({
  get(this: TaskPaths) {
    return `${this.folder}${name}`
  },
})
const absolute = (name: string) => ({
  get(this: TaskPaths) {
    return `${this.root()}/${this.folder}${name}`
  },
})

/** Where the files of one job lie. Without an id it is the job in the making. */
export class TaskPaths {
  private taskId = ''

  declare readonly gcode: string
  declare readonly gcodePath: string
  declare readonly border: string
  declare readonly borderPath: string
  declare readonly preview: string
  declare readonly previewPath: string
  declare readonly nl1PreviewGCode: string
  declare readonly nl1PreviewGCodePath: string
  /** Ends with a slash. */
  declare readonly originalData: string
  declare readonly originalDataPath: string
  declare readonly headPath: string
  declare readonly tailPath: string
  declare readonly tarPath: string
  /** The folder of the programs of single layers. */
  declare readonly gcodeRoot: string
  declare readonly gcodeRootPath: string
  declare readonly gcodeTaskPath: string
  declare readonly currentTaskPreview: string
  declare readonly currentTaskPreviewPath: string

  constructor(
    readonly root: () => string,
    { extId = '', snCode = '', platform = '' } = {},
  ) {
    if (extId) this.id = [platform, extId, snCode, Date.now()].join('_')
  }

  get id(): string {
    return this.taskId
  }
  set id(id: string) {
    if (!isPlainName(id)) throw new Error(`no name for a task: ${id}`)
    this.taskId = id
  }

  get folder(): string {
    return this.taskId ? `task/${this.taskId}/` : 'task/'
  }

  get taskIdDataPath(): string {
    return this.folder
  }

  /** Begins with a slash. */
  get tar(): string {
    return `/${this.folder}quorvel.qf`
  }
}

Object.defineProperties(TaskPaths.prototype, {
  gcode: relative('gcode.txt'),
  gcodePath: absolute('gcode.txt'),
  border: relative('border.txt'),
  borderPath: absolute('border.txt'),
  preview: relative('preview.png'),
  previewPath: absolute('preview.png'),
  currentTaskPreview: relative('preview.png'),
  currentTaskPreviewPath: absolute('preview.png'),
  nl1PreviewGCode: relative('nl1_preview.txt'),
  nl1PreviewGCodePath: absolute('nl1_preview.txt'),
  originalData: relative('originalData/'),
  originalDataPath: absolute('originalData'),
  headPath: absolute('head.txt'),
  tailPath: absolute('tail.txt'),
  tarPath: absolute('quorvel.qf'),
  gcodeRoot: {
    get(this: TaskPaths) {
      return this.folder.slice(0, -1)
    },
  },
  gcodeRootPath: {
    get(this: TaskPaths) {
      return `${this.root()}/${this.folder.slice(0, -1)}`
    },
  },
  // The first run is sent from where the layers were generated.
  gcodeTaskPath: { get: () => 'task' },
})
