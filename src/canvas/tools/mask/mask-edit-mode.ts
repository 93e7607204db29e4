import { newId } from '@/common/ids'
import {
  createMatrix,
  FILL_RULE,
  getMatrixRelativeTo,
  relativeMatrix,
  setTransformFromMatrix,
  type Transform,
} from '@/geometry'
import { removeAsStep } from '../../core/actions/remove'
import { asOwnView, createFill, createHairlines, type ShapeView } from '../../renderer'
import { SUB_EDIT_MODE } from '../../core/constants'
import { BitmapDisplay } from '../../scene/display/bitmap'
import type { Display } from '../../scene/display/display'
import { getMaskObject } from '../../scene/display/mask'
import { rectOutline } from '../../scene/display/outlines'
import { createDisplay } from '../../scene/json/factory'
import { PartsMode } from '../parts-mode'
import { embedMask, releaseMask, setMask, type ShapePlace } from './embed'

interface StartOptions {
  /** The id of the picture. */
  target?: string
  /** The id of what cuts it: of a shape of the page, or the name that its mask has in the history. */
  shape?: string
  /** Steps back and forth give the picture's part the name that it had. */
  part?: string
  /** Former place of the shape; null for a mask that the picture had before. */
  place?: ShapePlace | null
  makesStep?: boolean
}

interface EndOptions {
  makesStep?: boolean
  autoSelected?: boolean
}

interface Editing extends Required<Omit<StartOptions, 'makesStep'>> {
  picture: BitmapDisplay
  result: BitmapDisplay
  outline: ShapeView
}

const MASK_COLOR = 0x8177

/** A picture and its mask are moved apart; the page has the picture as the mask cuts it. */
export class MaskEditMode extends PartsMode {
  readonly name = SUB_EDIT_MODE.BITMAP_MASK
  private editing: Editing | undefined

  get maskState(): 'create' | 'update' {
    return this.editing?.place ? 'create' : 'update'
  }

  startMode({ target = '', shape = '', part = newId(), place, makesStep = true }: StartOptions = {}): void {
    const { canvas } = this
    const [picture] = canvas.elements.find({ ids: [target] })
    const [found] = canvas.elements.find({ ids: [shape] })
    canvas.transformer.selected = []
    if (picture instanceof BitmapDisplay && found) {
      const { groupTag, zOrder } = found
      if (place === undefined) place = { groupTag, zOrder }
      embedMask(canvas, picture, found)
    }
    const mask = picture && getMaskObject(picture)
    if (!(picture instanceof BitmapDisplay) || !mask) return void canvas.modes.updateSubEditMode(null)
    const names = { target, part, shape: shape || this.freeName(mask) }
    this.editing = { ...names, place: place ?? null, picture, ...this.takeApart(picture, mask, names) }
    if (makesStep) canvas.history.recordWith([picture, ...this.selectScope], { data: this.stepData })
    this.open(picture, 0.05)
  }

  /** Copies of a picture have masks of the same name. */
  private freeName({ id }: Display): string {
    return this.canvas.elements.find({ ids: [id] }).length ? newId() : id
  }

  private get stepData() {
    const { target, shape, part, place } = this.editing!
    return { target, shape, part, place, makesStep: false }
  }

  private takeApart(picture: BitmapDisplay, mask: Display, { part, shape }: { part: string; shape: string }) {
    const { viewport } = this.canvas
    const whole = picture.createTwin({ id: part, zOrder: 1, groupTag: '' })
    const result = asOwnView(picture.createTwin({ mask: picture.cutout.toJSON(), zOrder: 0 }))
    const cutter = createDisplay(mask.type, {
      ...mask.toJSON(picture),
      id: shape,
      zOrder: 2,
      groupTag: '',
      visible: true,
    })!
    // The mask is touched within its outline, and seen by what it leaves of the picture.
    cutter.alpha = 0
    this.addParts([whole, cutter])
    whole.setFromMatrix(getMatrixRelativeTo(picture, viewport))
    cutter.setFromMatrix(getMatrixRelativeTo(mask, viewport))

    const { originWidth: width, originHeight: height } = picture
    const box = { minX: 0, minY: 0, maxX: width, maxY: height }
    const frame = rectOutline(width, height).getContours()
    const veil = createFill(frame, FILL_RULE.NONZERO, box)
    if (veil) whole.addChild(Object.assign(veil, { alpha: 0.7 }))
    result.setFromMatrix(createMatrix())
    whole.addChild(Object.assign(createHairlines(frame, box), { tint: MASK_COLOR }), result)
    const outline = this.drawOutline(whole, cutter)
    this.follow(whole, cutter, result, outline)
    return { result, outline }
  }

  private drawOutline(whole: Display, cutter: Display): ShapeView {
    const outline = createHairlines(cutter.toPathData().getContours(), cutter.getLocalBounds())
    return whole.addChild(Object.assign(outline, { tint: MASK_COLOR }))
  }

  /** No pixel is made anew: the graphics processor cuts the picture. */
  private follow(whole: Display, cutter: Display, result: BitmapDisplay, outline: ShapeView): void {
    const { viewport } = this.canvas
    const place = relativeMatrix(getMatrixRelativeTo(cutter, viewport), getMatrixRelativeTo(whole, viewport))
    getMaskObject(result)?.setFromMatrix(place)
    setTransformFromMatrix<Transform>(outline, place)
  }

  onTransformerChange(): void {
    const [whole, cutter] = this.selectScope
    const { editing } = this
    if (!editing) return
    const { width, height } = cutter.getLocalBounds()
    const drawn = editing.outline.bounds
    // A rectangle turns its scale into size: its corners stay as round as they were.
    if (width !== drawn.width || height !== drawn.height) {
      editing.outline.destroy()
      editing.outline = this.drawOutline(whole, cutter)
      editing.result.cutout.parseJSON(cutter.toJSON(cutter.parent!))
    }
    this.follow(whole, cutter, editing.result, editing.outline)
  }

  protected join(): void {
    const { editing, canvas } = this
    if (!editing || editing.picture.destroyed) return
    const [whole, cutter] = this.selectScope
    const { picture } = editing
    picture.setFromMatrix(
      relativeMatrix(
        getMatrixRelativeTo(whole, canvas.viewport),
        getMatrixRelativeTo(picture.parent!, canvas.viewport),
      ),
    )
    setMask(picture, cutter)
    this.onTransformerChange()
  }

  /** A mask that leaves nothing of the picture becomes a shape of the page again. */
  endMode({ makesStep = true, autoSelected = true }: EndOptions = {}): void {
    const { canvas, editing } = this
    if (!editing) return
    this.close()
    const data = this.stepData
    this.editing = undefined
    const { picture, place } = editing
    if (picture.destroyed || !makesStep) return
    const shapes = picture.cutout.isEmpty ? releaseMask(canvas, picture, place) : []
    canvas.history.recordWith([picture, ...shapes], { data })
    if (autoSelected) canvas.selection.set([picture])
  }

  /** Removes the mask, after which the picture is whole, or the picture, after which there is nothing to be cut. */
  removeSelected(): void {
    const { canvas, editing } = this
    const [whole] = this.selectScope
    const { displays: selected } = canvas.selection
    if (!editing || !selected.length) return
    const { picture, shape } = editing
    canvas.modes.updateSubEditMode(null)
    if (selected.includes(whole)) return removeAsStep(canvas, [picture])
    const released = canvas.elements.find({ ids: [shape] })
    if (released.length) return removeAsStep(canvas, released)
    picture.cutout.parseJSON(null)
    canvas.history.record(picture)
    // The picture was selected as what the mask left of it.
    canvas.selection.set([picture])
  }

  onDelete(): void {
    this.removeSelected()
  }
}
