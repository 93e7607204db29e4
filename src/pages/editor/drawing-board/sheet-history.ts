import { fileHelper } from '@/app/files/file-helper'
import { appLogger } from '@/app/log/app-logger'
import type { RgbaImage } from '@/workers/algorithms/resize'

const FOLDER = '/graffiti/'

/** The whole sheet after a stroke; a blank one has neither picture nor file. */
interface Step {
  width: number
  height: number
  /** The picture, until it lies in its file. */
  picture?: RgbaImage
  path?: string
}

/** Old files are on their way out: new ones wait, or they would go with them. */
let clearing: Promise<unknown> = Promise.resolve()

/** Where undoing leads. The pictures lie in files: those of a long drawing would fill the memory. */
export class SheetHistory {
  private steps: Step[]
  private index = 0
  /** Whose picture is on the sheet. */
  private shown: Step
  private readonly saves: Promise<void>[] = []

  constructor(
    /** Puts a picture on the sheet, or clears it. */
    private readonly show: (picture?: RgbaImage) => void,
    /** What is on the sheet before the first step. */
    initial?: RgbaImage,
  ) {
    this.shown = this.keep(initial)
    this.steps = [this.shown]
  }

  get canUndo(): boolean {
    return this.index > 0
  }

  get canRedo(): boolean {
    return this.index < this.steps.length - 1
  }

  get isBlank(): boolean {
    const { picture, path } = this.steps[this.index]
    return !picture && !path
  }

  /** The sheet is about to change. */
  get isMoving(): boolean {
    return this.steps[this.index] !== this.shown
  }

  /** Adds a step; without a picture the sheet is blank. */
  record(picture?: RgbaImage): void {
    this.shown = this.keep(picture)
    this.steps = [...this.steps.slice(0, ++this.index), this.shown]
  }

  private keep(picture?: RgbaImage): Step {
    const step: Step = { width: picture?.width ?? 0, height: picture?.height ?? 0, picture }
    if (picture) this.saves.push(this.save(step, picture))
    return step
  }

  /** Takes a step back by -1 and forth by 1. When the picture cannot be read, the sheet stays as it is. */
  async go(by: -1 | 1): Promise<void> {
    const step = this.steps[this.index + by]
    if (!step) return
    this.index += by
    try {
      const picture = step.picture ?? (step.path ? await this.read(step, step.path) : undefined)
      // Meanwhile the user may have gone further.
      if (this.steps[this.index] !== step) return
      this.shown = step
      this.show(picture)
    } catch (error) {
      if (this.steps[this.index] === step) this.index = this.steps.indexOf(this.shown)
      throw error
    }
  }

  /** Deletes the files. */
  close(): void {
    clearing = Promise.all(this.saves)
      .then(() => fileHelper.deleteDictory('temporary', FOLDER))
      .catch((error) => appLogger.warn('old drawings were not deleted', error))
  }

  private async save(step: Step, { data }: RgbaImage): Promise<void> {
    try {
      await clearing
      step.path = (await fileHelper.saveFileWithFetch('temporary', FOLDER, data.buffer)).filePath
      step.picture = undefined
    } catch (error) {
      appLogger.warn('a step of the drawing stays in memory', error)
    }
  }

  private async read({ width, height }: Step, path: string): Promise<RgbaImage> {
    const { buffer, length } = await fileHelper.readBytes(path)
    if (length !== width * height * 4) throw new Error('a step of the drawing is damaged')
    return { data: new Uint8ClampedArray(buffer), width, height }
  }
}
