import type { Point } from '@/geometry'
import type { CanvasParts } from '../../core/parts'
import type { GuideLinePlugin } from '../../core/plugins/guide-line'
import { GUIDE_LINE_MESSAGE } from '../../core/plugins/plugin'
import type { VectorState } from './vector-state'

/** Pulls a node that is dragged into line with the others, and with the elements of the page. */
export class NodeGuides {
  /** The guide lines know what the node is compared with. */
  private isReady = false

  constructor(
    private readonly canvas: CanvasParts,
    private readonly displayId: string,
  ) {}

  private get guideLine(): GuideLinePlugin | undefined {
    return this.canvas.plugins.find<GuideLinePlugin>('guideLine')
  }

  /** Place of the node once it is pulled into line. */
  snap(at: Point, { contours, selected, isDrawing }: VectorState): Point {
    const { guideLine, canvas, displayId } = this
    if (!guideLine) return at
    if (!this.isReady) {
      const moved = new Set(isDrawing ? [] : selected)
      const nodes = contours.flatMap((contour) => contour.nodes.filter(({ id }) => !moved.has(id)))
      const displays = canvas.elements.find({ excludeIds: [displayId], excludeHidden: true })
      guideLine.setPointTargets(
        nodes.map(({ position }) => position),
        displays,
      )
      this.isReady = true
    }
    return guideLine.pullPoint(at)
  }

  /** The drag has ended. */
  drop(): void {
    if (this.isReady) this.guideLine?.onMessage({ eventName: GUIDE_LINE_MESSAGE.CLEAR_LINE })
    this.isReady = false
  }
}
