/*
 * Shows a measured surface through an orthographic camera and reports which of its points was
 * tapped. Methods that change the picture end by invalidating the stage, which also happens when
 * the user turns or moves the view. `show` fills the bounding sphere from which `look` takes
 * centre and zoom, so a surface has to be shown before a view is chosen. Markers come from the
 * points given at the start, not from the grid, and picking projects those same points back to the
 * page.
 */
import { MOUSE, OrthographicCamera, Sphere, TOUCH, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { slipOf } from '@/common/slip'
import { Stage } from '@/kit/stage/stage'
import type { Drawing } from '../../machine/app'
import type { SurfacePoint } from '../probe-grid'
import { createMarkers, placeMarkers, SurfaceObjects } from './objects'
import type { SurfaceGrid } from './surface-grid'

const PAPER = '#f0f1f5'
/** Far enough for the largest bed, seen from anywhere. */
const DISTANCE = 1000
/**
 * Not quite vertical: looking straight along the camera's up axis would leave open which way the
 * picture is turned. The tiny z keeps the near side of the bed at the bottom.
 */
const ABOVE = new Vector3(0, 1, 0.0001)
const ASLANT = new Vector3(0.5, 0.6, 1)
/** Pixels around a marker that belong to it: fingers are wide. */
const REACH = 24

export type SurfaceView = 'top' | 'free'

/** A measured surface on the page. */
export class SurfaceScene {
  private readonly camera = new OrthographicCamera()
  private readonly stage: Stage
  private readonly controls: OrbitControls
  private readonly objects = new SurfaceObjects()
  private readonly markers = createMarkers()
  /**
   * A new sphere has a negative radius and counts as empty, which is how `show` recognises the
   * first surface.
   */
  private readonly sphere = new Sphere()
  private view: SurfaceView = 'free'
  /** The press that chooses a point if it is a tap. */
  private press: PointerEvent | undefined

  constructor(
    private readonly surface: HTMLElement,
    private readonly points: readonly SurfacePoint[],
    private readonly onPick: (index: number) => void,
  ) {
    const { camera, objects, markers } = this
    // The camera stands `DISTANCE` from the centre, so this range reaches equally far before and
    // behind it.
    camera.near = 0
    camera.far = 2 * DISTANCE
    this.stage = new Stage(surface, {
      camera,
      paper: PAPER,
      // At zoom 1 a millimetre takes one pixel, so the zoom of the camera is simply pixels per
      // millimetre.
      resized(width, height) {
        camera.left = -width / 2
        camera.right = width / 2
        camera.top = height / 2
        camera.bottom = -height / 2
        camera.updateProjectionMatrix()
      },
    })
    const { canvas, scene, invalidate } = this.stage
    scene.add(objects.surface, objects.lines, markers)
    this.controls = new OrbitControls(camera, canvas)
    this.controls.mouseButtons = { LEFT: MOUSE.ROTATE, MIDDLE: MOUSE.DOLLY, RIGHT: MOUSE.PAN }
    this.controls.touches = { ONE: TOUCH.ROTATE, TWO: TOUCH.DOLLY_PAN }
    this.controls.addEventListener('change', invalidate)
    canvas.addEventListener('pointerdown', this.onPress)
    this.choose([])
    this.stage.resize()
  }

  /** Markers and design lie on the new surface, too. */
  show(grid: SurfaceGrid): void {
    const isFirst = this.sphere.isEmpty()
    this.objects.build(grid)
    const { geometry } = this.objects.surface
    geometry.computeBoundingSphere()
    this.sphere.copy(geometry.boundingSphere!)
    // Only the first surface sets the view. Later ones, as after measuring some points again,
    // leave it as the user has turned it.
    if (isFirst) this.look(this.view)
    this.stage.invalidate()
  }

  choose(chosen: readonly number[]): void {
    placeMarkers(this.markers, this.points, (index) => chosen.includes(index))
    this.stage.invalidate()
  }

  lay(design: Drawing | undefined): void {
    this.objects.lay(design)
    this.stage.invalidate()
  }

  showLines(isShown: boolean): void {
    this.objects.lines.visible = isShown
    this.stage.invalidate()
  }

  look(view: SurfaceView): void {
    this.view = view
    const { camera, controls, sphere, surface } = this
    controls.enableRotate = view === 'free'
    controls.enablePan = view === 'free'
    controls.target.copy(sphere.center)
    camera.position
      .copy(view === 'free' ? ASLANT : ABOVE)
      .setLength(DISTANCE)
      .add(sphere.center)
    // The sphere fits the shorter side with a margin of about a tenth. On 600 by 400 pixels a
    // radius of 50 gives 400 / 110, or 3.64, and the sphere is 364 pixels wide.
    camera.zoom = Math.min(surface.clientWidth, surface.clientHeight) / (2.2 * sphere.radius)
    camera.updateProjectionMatrix()
    // Turns the camera towards the new target, so it has to follow the changes of target and
    // position.
    controls.update()
    this.stage.invalidate()
  }

  zoom(factor: number): void {
    this.camera.zoom *= factor
    this.camera.updateProjectionMatrix()
    this.stage.invalidate()
  }

  private readonly onPress = (down: PointerEvent) => {
    // A second finger zooms with the first one, and the other buttons move the view.
    this.press = down.isPrimary && !down.button ? down : undefined
    // Listens on the window, as the pointer may be lifted outside the canvas. Comparing with
    // `down` drops a lift whose press was replaced or cleared by a second finger.
    const onLift = (up: PointerEvent) => {
      const way = Math.hypot(up.clientX - down.clientX, up.clientY - down.clientY)
      if (this.press === down && way <= slipOf(up.pointerType)) this.pick(up)
    }
    window.addEventListener('pointerup', onLift, { once: true })
  }

  private pick({ clientX, clientY }: PointerEvent): void {
    const { left, top, width, height } = this.surface.getBoundingClientRect()
    // A finger that trembled has turned the view a little, and no picture of that was drawn yet.
    this.camera.updateMatrixWorld()
    const distances = this.points.map(({ x, y, z }) => {
      // Height goes second, as in the geometry. The projection runs from -1 to 1, with y upwards:
      // 0.5 on a width of 800 is 600 pixels from the left.
      const place = new Vector3(x, z, y).project(this.camera)
      return Math.hypot(left + ((place.x + 1) / 2) * width - clientX, top + ((1 - place.y) / 2) * height - clientY)
    })
    // Without points this is Infinity, and nothing is picked. Of points equally near, the first
    // one wins.
    const nearest = Math.min(...distances)
    if (nearest < REACH) this.onPick(distances.indexOf(nearest))
  }

  dispose(): void {
    this.controls.dispose()
    // Laying nothing disposes of the texture of the last design.
    this.objects.lay(undefined)
    this.stage.dispose()
  }
}
