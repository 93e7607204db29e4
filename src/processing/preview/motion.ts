import { Box3, MOUSE, TOUCH, Vector3, type Object3D, type PerspectiveCamera } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'

const NEAREST = 0.1
/** The shape of a view so narrow that the drawing's sides would be cut off. */
const NARROW = 0.66
const FAR = 10_000

/** Moves the camera over the drawing: by hand, by buttons, and back to where all is seen. */
export class CameraMotion {
  /** Distance at which the whole drawing is seen. */
  fitDistance = 0
  private controls: OrbitControls

  constructor(
    private readonly camera: PerspectiveCamera,
    private readonly drawing: Object3D,
    private readonly canvas: HTMLElement,
    private readonly onChange: () => void,
  ) {
    this.controls = this.createControls()
  }

  private createControls(): OrbitControls {
    const controls = new OrbitControls(this.camera, this.canvas)
    controls.enableRotate = false
    controls.zoomToCursor = true
    controls.mouseButtons = { LEFT: MOUSE.PAN, MIDDLE: MOUSE.DOLLY, RIGHT: MOUSE.PAN }
    controls.touches = { ONE: TOUCH.PAN, TWO: TOUCH.DOLLY_PAN }
    controls.minDistance = NEAREST
    controls.addEventListener('change', this.onChange)
    return controls
  }

  /** A touch that was under way when the canvas left the page would never end. */
  renewControls(): void {
    const { target, maxDistance } = this.controls
    this.controls.dispose()
    this.controls = this.createControls()
    this.controls.target.copy(target)
    this.controls.maxDistance = maxDistance
    this.controls.update()
  }

  fit(): void {
    const box = new Box3().setFromObject(this.drawing)
    if (box.isEmpty()) return
    const { camera, controls } = this
    const { x: width, y: height } = box.getSize(new Vector3())
    const room = Math.min(camera.aspect / NARROW, 1) || 1
    this.fitDistance = (2 * Math.max(width, height, 1)) / Math.tan((camera.fov * Math.PI) / 180) / room
    box.getCenter(controls.target)
    camera.position.copy(controls.target).setZ(controls.target.z + this.fitDistance)
    controls.maxDistance = 2 * this.fitDistance
    camera.far = Math.max(FAR, 3 * this.fitDistance)
    camera.updateProjectionMatrix()
    controls.update()
    this.onChange()
  }

  /** Below 1 the drawing grows. */
  zoom(factor: number): void {
    const { camera, controls } = this
    const distance = camera.position.z * factor
    camera.position.z = Math.min(Math.max(distance, controls.minDistance), controls.maxDistance)
    controls.update()
  }

  /** 1 when all is seen, and more when nearer. */
  get zoomRatio(): number {
    return Math.round((this.fitDistance / this.controls.getDistance()) * 100) / 100
  }

  dispose(): void {
    this.controls.dispose()
  }
}
