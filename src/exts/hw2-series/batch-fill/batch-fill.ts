import { BATCH_FILL_STEP as STEP } from '@lathmere/common'
import {
  bedPicture,
  explainBy,
  passChecks,
  Refused,
  type Check,
  type Motif,
  type MotifPlace,
  type Page,
} from '@lathmere/framework'
import { areaOf, toBed } from '../areas'
import type { Hw2Form } from '../catalogues'
import { inFocus, readyToDrive } from '../checks'
import { closeUpOf, VEIL } from '../close-up'
import type { Hw2, Point } from '../info'
import { closeUpMarker } from '../markers'
import { openFinder, type Finder } from './algorithm'
import { findInCloud } from './cloud-task'
import { drawCloseUps, stitchCloseUps, takeCloseUps, type CloseUps } from './close-ups'
import { forgetFill, isCurrent, setFill, type Fill } from './current-fill'
import {
  isWithin,
  moveBox,
  onStitched,
  OVERVIEW_SCALE,
  scaleBox,
  stitchedRatio,
  tilesOver,
  type Box,
  type Tiles,
} from './tiles'

export interface Progress {
  /** One of the common steps. */
  readonly step: number
  /** Number of the close-up that is taken, as "3/12". */
  readonly closeUp?: string
  /** Seconds until the cloud has answered. */
  readonly wait?: number
  /** The pieces with what is burnt on them, as an address. */
  readonly picture?: string
  /** Reason for which the step has failed. */
  readonly failure?: Failure
}

export interface Failure {
  readonly key: string
  /** An address that helps. */
  readonly help?: string
}

const FRAME_TIP = 'device.common.batch_fill.area_tip'

/** Least likeness of pieces, up to 1: on the photo of the bed, and on the close-ups. */
const LIKENESS = { bed: 0.5, closeUps: 0.8 }

const cloudReady: readonly Check<Hw2>[] = [
  { name: 'online', refuses: () => !navigator.onLine, explain: explainBy('editor.operation.shape_match_net_tip') },
  { name: 'signIn', refuses: async ({ app }) => !(await app.signIn()) },
]
const piecesSeen: readonly Check<Hw2>[] = [
  {
    name: 'photo',
    refuses: ({ app }) => !app.editor.isPhotoShown,
    explain: explainBy('editor.alert.take_picture_first'),
  },
  ...inFocus,
  {
    name: 'closeUp',
    refuses: (machine) => !closeUpOf(machine),
    explain: explainBy('device.common.batch_fill.local_pic'),
  },
]
const selected: Check<Hw2> = {
  name: 'selection',
  refuses: ({ app }) => !app.editor.motif,
  explain: explainBy('editor.application_center.modal_1'),
}

/** The close-ups of all like pieces, and the one picture made of them. */
interface View {
  readonly tiles: Tiles
  readonly closeUps: CloseUps
  readonly ratio: number
  readonly picture: string
  /** Whether like pieces may lie where the close-ups don't reach. */
  readonly isCut: boolean
}

/** A design, and around the piece on which it lies a box on the bed. */
export interface Pattern {
  readonly motif: Motif
  readonly piece: Box
}
/** Places of the design on all pieces that look the same. */
export interface Found extends Pattern {
  readonly places: readonly MotifPlace[]
  readonly view: View
}

/** Puts what is selected onto all pieces that look like the one on which it lies. */
export class BatchFill implements Fill {
  readonly pageId: string
  private readonly page: Page
  /** The way from the bed to the page. */
  private readonly offset: Point
  private readonly run = new AbortController()
  private readonly finder: Finder
  private readonly driver: Hw2['driver']
  private isReversed = false
  private step: number = STEP.BEFORE

  constructor(
    private readonly machine: Hw2,
    private readonly isInCloud: boolean,
    private readonly onProgress: (progress: Progress) => void,
  ) {
    const { editor } = machine.app
    this.driver = machine.driver
    this.pageId = editor.pageId
    this.page = editor.page
    const { offsetX: x = 0, offsetY: y = 0 } = areaOf(this.page)
    this.offset = { x, y }
    this.finder = openFinder(machine.app, this.run.signal)
  }

  /** False when the user gives up. Of a failure he has been told. */
  async start(): Promise<boolean> {
    const found = await this.find()
    if (!found) return false
    const picture = await this.drawCloseUps(found.view)
    if (this.run.signal.aborted) {
      if (isCurrent(this.machine, this)) forgetFill(this.machine)
      return false
    }
    const hideCount = this.showCount(found)
    this.machine.app.editor.placeMotif(found.motif, found.places, true, hideCount)
    this.showCloseUps(found.view, picture)
    return true
  }

  /** The user says which piece bears the design, unless there is a pattern: then one lies in its place again. */
  async find(pattern?: Pattern): Promise<Found | undefined> {
    const { machine, page, isInCloud } = this
    const { app } = machine
    const about = { page, signal: this.run.signal }
    const checks = [...readyToDrive, ...(isInCloud ? cloudReady : []), ...piecesSeen]
    let isDone = false
    try {
      await passChecks(machine, pattern ? checks : [...checks, selected], about)
      setFill(machine, this)
      this.report({ step: STEP.START })
      const motif = pattern?.motif ?? app.editor.motif!
      const middle = toBed(page, motif)
      const img_path = await bedPicture(machine)
      const refer_point = [middle.x * OVERVIEW_SCALE, middle.y * OVERVIEW_SCALE]
      const found = await this.finder.find('GetBox', { img_path, refer_point })
      const piece = pattern?.piece ?? (await this.framePiece(found.refer_box))
      if (!piece || !(pattern || (await this.confirmSample(piece)))) return undefined
      await passChecks(machine, checks, about)

      this.report({ step: STEP.PHOTOGRAPH })
      const { process_tag } = found
      const view = await this.photograph({ img_path, process_tag, refer_box: scaleBox(piece, OVERVIEW_SCALE) })

      this.report({ step: STEP.FILL })
      const places = await this.findPlaces(view, piece, middle, process_tag)
      app.track('shapeMatch', { result: places.length ? 'success' : 'fail' })
      if (!places.length) throw new Error('no other piece is like it')
      isDone = true
      const onPage = places.map(({ x, y, angle }) => ({ x: x + this.offset.x, y: y + this.offset.y, angle }))
      return { motif, piece, places: onPage, view }
    } catch (error) {
      if (this.run.signal.aborted) return undefined
      if (error instanceof Refused) throw error
      this.tellFailure(error)
      throw new Refused('batchFill')
    } finally {
      app.track('toAlgorithm', { type: 'DOUBLE' })
      this.finder.close()
      if (!isDone && isCurrent(machine, this)) forgetFill(machine)
    }
  }

  /** Says how many pieces bear the design now, with the one on which it was drawn. Answers how that is taken back. */
  private showCount({ places, view }: Found): () => void {
    const key = view.isCut ? 'device.common.batch_fill.filled_to_edge' : 'device.common.batch_fill.filled'
    return this.machine.app.show({ key, values: { count: places.length + 1 }, options: { duration: 10_000 } })
  }

  /** Nothing more is said of it. */
  cancel(): void {
    this.run.abort()
  }

  /** Ends the batch, also one that is done: its close-ups then go. */
  end(): void {
    this.cancel()
    this.machine.app.editor.layCloseUp()
  }

  private report(progress: Progress): void {
    this.step = progress.step
    this.onProgress(progress)
  }

  /**
   * Tells a failure under its step, where it stays until the user has read it; before the steps are shown, as a
   * message.
   */
  private tellReason(failure: Failure): void {
    const { key, help } = failure
    if (this.step > STEP.START) return this.report({ step: this.step, failure })
    const link = help ? { labelI18nKey: 'canvas.message.learn_more', href: help } : undefined
    this.machine.app.show({ key, type: 'warning', link })
  }

  private tellFailure(error: unknown): void {
    const { log, text, site } = this.machine.app
    log.error('no pieces were filled', error)
    const isUnanswered = /timeout|network error/i.test(String((error as Error | undefined)?.message))
    if (this.machine.driver !== this.driver || (isUnanswered && !this.isInCloud)) {
      // Before the steps are shown, a machine that is lost is told by others.
      if (this.step > STEP.START) this.tellReason({ key: 'device.common.batch_fill.notice_err_disconnected' })
      return
    }
    if (isUnanswered) return this.tellReason({ key: 'editor.operation.shape_match_net_tip' })
    const help = site(text('editor.alert.shape_match_failed_link_href'))
    this.tellReason({ key: 'editor.alert.shape_match_failed', help })
  }

  /** The user brings a frame around the piece; it begins where the kit has found one. */
  private async framePiece(found: Box | readonly []): Promise<Box | undefined> {
    const { offset, page, machine, run } = this
    const { width, height } = areaOf(page)
    const { editor } = machine.app
    const [left, top, right, bottom] = found.length
      ? moveBox(scaleBox(found, 1 / OVERVIEW_SCALE), offset)
      : [0, 0, width, height]
    let area = { x: left, y: top, width: right - left, height: bottom - top }
    for (;;) {
      const framed = await editor.frameArea(FRAME_TIP, 'device.common.batch_fill.fill', run.signal, area)
      if (!framed) return undefined
      area = framed
      const [x, y] = [area.x - offset.x, area.y - offset.y]
      // There is no room for a second piece of that size: the frame is still around the whole bed.
      if (area.width * area.height < (width * height) / 2) return [x, y, x + area.width, y + area.height]
      machine.app.showToast(FRAME_TIP, 'warning')
    }
  }

  /** The part of the bed of which the head takes close-ups. */
  private get reach(): Box {
    const { page, offset } = this
    const { width, height } = areaOf(page)
    const { topLeft = { x: 0, y: 0 }, bottomRight = { x: width, y: height } } =
      closeUpMarker(page.mode).limitBounds ?? {}
    return moveBox([topLeft.x, topLeft.y, bottomRight.x, bottomRight.y], { x: -offset.x, y: -offset.y })
  }

  /** Asks before all others are compared with a piece that is seen in part only. */
  private async confirmSample(piece: Box): Promise<boolean> {
    if (isWithin(piece, this.reach)) return true
    const question = { title: 'device.modal.tip', content: 'device.common.batch_fill.sample_at_edge' }
    const answers = { yes: 'device.common.batch_fill.go_on', no: 'device.common.batch_fill.other_piece' }
    return (await this.machine.app.ask({ ...question, ...answers }, this.run.signal)) === 'yes'
  }

  /** Has the head look at all that might be like the piece. */
  private async photograph(reference: object): Promise<View> {
    const { machine, reach, run, isInCloud } = this
    const { app } = machine
    const { region } = await this.finder.find('GetRegion', { ...reference, match_thresh: LIKENESS.bed })
    if (!region.some(Boolean)) {
      this.tellReason({ key: 'device.common.please_place_one' })
      throw new Refused('onlyOne')
    }
    const pieces = scaleBox(region, 1 / OVERVIEW_SCALE)
    const tiles = tilesOver(pieces, reach)
    const onNext = (closeUp: string) => this.report({ step: STEP.PHOTOGRAPH, closeUp })
    const closeUps = await takeCloseUps(machine, tiles, onNext, run.signal)
    const ratio = stitchedRatio(tiles, isInCloud)
    const picture = await stitchCloseUps(app, closeUps, ratio)
    run.signal.throwIfAborted()
    return { tiles, closeUps, ratio, picture, isCut: !isWithin(pieces, reach) }
  }

  /** Finds the places of the pieces on the bed, and how they are turned against the first. */
  private async findPlaces(view: View, piece: Box, middle: Point, process_tag: string): Promise<MotifPlace[]> {
    const { machine, page, finder, isInCloud, run } = this
    const { tiles, ratio, picture } = view
    const { pixelOf, placeOf, boxAround } = onStitched(tiles, ratio)
    const box = boxAround(piece)
    const point = pixelOf(middle)
    const refer_local_physical_pos = [tiles.x, tiles.y]
    if (isInCloud) {
      const { matchThresh: match_thresh }: Hw2Form = page.form
      const request = { match_thresh, refer_point: [[0, 0]], full_box: box, refer_local_pix: [point] }
      return findInCloud(
        machine,
        await machine.app.files.readBlob(picture),
        { ...request, refer_local_physical_pos },
        (wait) => this.report({ step: STEP.FILL, wait }),
        run.signal,
      )
    }
    const { xy_lists } = await finder.find('GetPoints', {
      img_path: picture,
      process_tag,
      match_thresh: LIKENESS.closeUps,
      device_type: 'HW2',
      refer_box: box,
      refer_point: point,
      refer_local_physical_pos,
    })
    return xy_lists.map(([x, y, angle = 0]) => ({ ...placeOf([x, y]), angle }))
  }

  /** Nothing when that fails: the design can do without them. */
  private drawCloseUps({ tiles, closeUps }: View): Promise<HTMLCanvasElement | undefined> {
    const { app } = this.machine
    return drawCloseUps(app, closeUps, tiles, { isReversed: this.isReversed }).catch((error) => {
      app.log.error('the close-ups are not shown', error)
      return undefined
    })
  }

  /** Over the photo of the bed. Where they overlap, the user can have the others on top. */
  private showCloseUps(view: View, picture: HTMLCanvasElement | undefined): void {
    const { machine, offset } = this
    const { app } = machine
    const { x, y, width, height, rows, columns } = view.tiles
    const lay = (picture: HTMLCanvasElement | undefined) => {
      if (!picture || !isCurrent(machine, this) || app.editor.pageId !== this.pageId) return
      app.editor.layCloseUp(picture, { x: x + offset.x, y: y + offset.y, width, height, ...VEIL })
    }
    lay(picture)
    if (rows * columns === 1) return
    const onClick = () => {
      this.isReversed = !this.isReversed
      void this.drawCloseUps(view).then(lay)
    }
    app.show({
      key: 'device.common.batch_fill.stacking_order',
      options: { duration: 10_000 },
      link: { labelI18nKey: 'device.common.batch_fill.order', onClick },
      pages: ['editor'],
    })
  }
}
