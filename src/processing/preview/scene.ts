import { Mesh, PerspectiveCamera, Scene, Texture, Vector3, WebGLRenderer, type Material } from 'three'
import { CameraMotion } from './motion'
import { draw, type Drawing } from './objects'
import { PathPlayer, type Place } from './player'

const PAPER = '#ffffff'

export interface PreviewEvents {
  onProgress(position: number): void
  onZoom(ratio: number): void
}

/** A job's toolpath on the page. Frames are drawn only when something has changed. */
export class PreviewScene {
  readonly player: PathPlayer
  readonly motion: CameraMotion
  private readonly scene = new Scene()
  private readonly camera = new PerspectiveCamera(45, 1, 0.1, 10_000)
  private readonly renderer = new WebGLRenderer({ antialias: true })
  private readonly cross = createCross()
  private readonly head = new Vector3()
  private readonly resizing = new ResizeObserver(() => this.resize())
  private frame: number | undefined
  private zoomRatio = 1

  /** Builds the drawing first: when that fails, nothing has been put on the page. */
  static async open(surface: HTMLElement, sources: string[], events: PreviewEvents, signal: AbortSignal) {
    return new PreviewScene(surface, await draw(sources, signal), events)
  }

  private constructor(
    private readonly surface: HTMLElement,
    private readonly drawing: Drawing,
    private readonly events: PreviewEvents,
  ) {
    const { group, sections, uniforms } = drawing
    const { domElement: canvas } = this.renderer
    group.rotation.x = Math.PI
    this.scene.add(group)
    this.renderer.setClearColor(PAPER)
    canvas.style.display = 'block'
    canvas.addEventListener('webglcontextrestored', this.invalidate)
    surface.append(canvas, this.cross)

    this.player = new PathPlayer(sections, this.moveHead)
    this.motion = new CameraMotion(this.camera, group, canvas, this.invalidate)
    this.resize()
    this.motion.fit()
    uniforms.maxDistance.value = 2 * this.motion.fitDistance
    this.resizing.observe(surface)
  }

  get isTravelShown(): boolean {
    return this.drawing.uniforms.showTravel.value
  }
  set isTravelShown(isShown: boolean) {
    this.drawing.uniforms.showTravel.value = isShown
    this.invalidate()
  }

  hideCross(): void {
    this.cross.hidden = true
  }

  /** The whole drawing, as when it was opened. */
  restore(): void {
    this.player.showAll()
    this.resize()
    this.motion.fit()
  }

  private readonly moveHead = (position: number, head: Place | undefined) => {
    if (head) this.head.set(head.x, -head.y, 0)
    this.events.onProgress(position)
    this.invalidate()
  }

  private resize(): void {
    const { clientWidth: width, clientHeight: height } = this.surface
    if (!width || !height) return
    this.camera.aspect = width / height
    this.camera.updateProjectionMatrix()
    this.renderer.setPixelRatio(devicePixelRatio)
    this.renderer.setSize(width, height)
    // A canvas that has a new size is empty until it is drawn.
    this.render()
  }

  private readonly invalidate = () => {
    this.frame ??= requestAnimationFrame(this.render)
  }

  private readonly render = () => {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
    this.renderer.render(this.scene, this.camera)
    this.placeCross()
    const { zoomRatio } = this.motion
    if (zoomRatio && zoomRatio !== this.zoomRatio) this.events.onZoom((this.zoomRatio = zoomRatio))
  }

  private placeCross(): void {
    const { clientWidth: width, clientHeight: height } = this.surface
    const { x, y } = this.head.clone().project(this.camera)
    this.cross.style.translate = `${((x + 1) / 2) * width}px ${((1 - y) / 2) * height}px`
  }

  /** Gives back the drawing context at once: browsers allow few of them. */
  dispose(): void {
    this.player.pause()
    this.motion.dispose()
    this.resizing.disconnect()
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.scene.traverse((object) => {
      if (!('geometry' in object)) return
      const { geometry, material } = object as Mesh<Mesh['geometry'], Material & { map?: Texture }>
      geometry.dispose()
      if (material.map?.image instanceof ImageBitmap) material.map.image.close()
      material.map?.dispose()
      material.dispose()
    })
    this.scene.clear()
    const { renderer } = this
    renderer.domElement.removeEventListener('webglcontextrestored', this.invalidate)
    renderer.domElement.remove()
    this.cross.remove()
    renderer.dispose()
    renderer.forceContextLoss()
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
