/*
 * Shows a toolpath in a three.js scene and keeps an HTML cross over the tool head. The drawing is
 * awaited first, then the constructor builds the stage, the player and the camera motion around
 * one shared camera. A move of the player stores the head, reports progress and asks for a new
 * frame. Once a frame is drawn, the cross is placed with the current camera and a changed zoom is
 * reported.
 */
import { PerspectiveCamera, Vector3 } from 'three'
import { Stage } from '@/kit/stage/stage'
import { CameraMotion } from './motion'
import { drawPreview, type Drawing } from './objects'
import { PathPlayer, type Place } from './player'

const PAPER = '#ffffff'

export interface PreviewEvents {
  onProgress(position: number): void
  onZoom(ratio: number): void
}

/** A job's toolpath on the page. */
export class PreviewScene {
  readonly player: PathPlayer
  readonly motion: CameraMotion
  private readonly camera = new PerspectiveCamera(45, 1, 0.1, 10_000)
  private readonly stage: Stage
  private readonly cross = createCross()
  private readonly head = new Vector3()
  private zoomRatio = 1

  /** Builds the drawing first: when that fails, nothing has been put on the page. */
  static async open(surface: HTMLElement, sources: string[], events: PreviewEvents, signal: AbortSignal) {
    return new PreviewScene(surface, await drawPreview(sources, signal), events)
  }

  private constructor(
    private readonly surface: HTMLElement,
    private readonly drawing: Drawing,
    private readonly events: PreviewEvents,
  ) {
    const { group, sections, uniforms } = drawing
    const { camera } = this
    this.stage = new Stage(surface, {
      camera,
      paper: PAPER,
      drawn: () => this.onDrawn(),
      resized(width, height) {
        camera.aspect = width / height
        camera.updateProjectionMatrix()
      },
    })
    // Half a turn about x maps (x, y, z) to (x, -y, -z), so y in the drawing runs down the page.
    // moveHead negates y to match.
    group.rotation.x = Math.PI
    this.stage.scene.add(group)
    surface.append(this.cross)

    const { canvas, invalidate } = this.stage
    this.player = new PathPlayer(sections, this.moveHead)
    this.motion = new CameraMotion(camera, group, canvas, invalidate)
    this.stage.resize()
    this.motion.fit()
    // Read after fit(), as it depends on the fitted distance: 300 gives 600.
    uniforms.maxDistance.value = 2 * this.motion.fitDistance
  }

  get isTravelShown(): boolean {
    return this.drawing.uniforms.showTravel.value
  }
  set isTravelShown(isShown: boolean) {
    this.drawing.uniforms.showTravel.value = isShown
    this.stage.invalidate()
  }

  hideCross(): void {
    this.cross.hidden = true
  }

  /** The whole drawing, as when it was opened. */
  restore(): void {
    this.player.showAll()
    this.stage.resize()
    this.motion.fit()
  }

  private readonly moveHead = (position: number, head: Place | undefined) => {
    if (head) this.head.set(head.x, -head.y, 0)
    this.events.onProgress(position)
    this.stage.invalidate()
  }

  private onDrawn(): void {
    this.placeCross()
    const { zoomRatio } = this.motion
    // A ratio of 0 or NaN is not reported, nor is an unchanged one. The stored ratio starts at 1,
    // so a first ratio of 1 stays silent.
    if (!zoomRatio || zoomRatio === this.zoomRatio) return
    this.zoomRatio = zoomRatio
    this.events.onZoom(zoomRatio)
  }

  private placeCross(): void {
    const { clientWidth: width, clientHeight: height } = this.surface
    const { x, y } = this.head.clone().project(this.camera)
    // Projection gives -1 to 1 with y up, while the page counts pixels with y down. On 800 by 600,
    // (0.5, 0.5) lands at 600px, 150px.
    this.cross.style.translate = `${((x + 1) / 2) * width}px ${((1 - y) / 2) * height}px`
  }

  dispose(): void {
    this.player.pause()
    this.motion.dispose()
    this.cross.remove()
    // The stage goes last, because the player and the motion hold callbacks that invalidate it.
    this.stage.dispose()
  }
}

const RED_LINE = 'linear-gradient(#f00 0 0) center / '

function createCross(): HTMLElement {
  const cross = document.createElement('div')
  Object.assign(cross.style, {
    position: 'absolute',
    top: '-6px',
    left: '-6px',
    width: '12px',
    height: '12px',
    pointerEvents: 'none',
    background: `${RED_LINE} 1px 100% no-repeat, ${RED_LINE} 100% 1px no-repeat`,
  })
  return cross
}
