import { Container, Graphics, type DestroyOptions } from 'pixi.js'
import type { Point } from '@/geometry'

const ACCENT = 0x009388
const SELECTION = { color: 0x287cf6, alpha: 0.3 }
const BLINK_TIME = 500
const CARET_WIDTH = 2

/** Look of a text that is written, in the space of the world. */
interface TextEditState {
  /** The corners of the text's box. */
  box: Point[]
  selected: Point[][]
  caret?: [top: Point, bottom: Point]
  /** The zoom of the world on the screen. */
  zoom: number
}

/** The box, the selection and the caret of the text that is written. */
export class TextEditView extends Container {
  private readonly frame = new Graphics()
  private readonly caret = new Graphics()
  private blinking: ReturnType<typeof setInterval> | undefined

  constructor() {
    super({ label: 'textEdit', eventMode: 'none' })
    this.addChild(this.frame, this.caret)
  }

  show({ box, selected, caret, zoom }: TextEditState): void {
    this.frame.clear()
    for (const room of selected) this.frame.poly(room, true)
    if (selected.length) this.frame.fill(SELECTION)
    this.frame.poly(box, true).stroke({ color: ACCENT, alpha: 0.6, pixelLine: true })
    this.caret.clear()
    clearInterval(this.blinking)
    if (!caret) return
    const [top, bottom] = caret
    const line = { color: ACCENT, width: CARET_WIDTH / zoom }
    this.caret.moveTo(top.x, top.y).lineTo(bottom.x, bottom.y).stroke(line)
    this.caret.alpha = 1
    this.blinking = setInterval(() => {
      this.caret.alpha = 1 - this.caret.alpha
    }, BLINK_TIME)
  }

  override destroy(options?: DestroyOptions): void {
    clearInterval(this.blinking)
    super.destroy(options)
  }
}
