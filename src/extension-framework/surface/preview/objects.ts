/*
 * Turns a grid of sloped points into three.js objects: a shaded surface, the wires over it, and
 * the dots for measured points. Heights become the second coordinate in all of them, so whoever
 * projects a point has to swap y and z in the same way. New data replaces whole geometries, and
 * the old ones are disposed of first because three.js does not free GPU buffers by itself.
 */
import {
  BufferAttribute,
  BufferGeometry,
  CanvasTexture,
  DoubleSide,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  Points,
  ShaderMaterial,
  Vector4,
} from 'three'
import type { Drawing } from '../../machine/app'
import type { SurfacePoint } from '../probe-grid'
import { MARKER_FRAGMENT, MARKER_VERTEX, SURFACE_FRAGMENT, SURFACE_VERTEX } from './materials.glsl'
import { STEEPEST_DEGREES, type SurfaceGrid } from './surface-grid'

/** Heights go up, and what is nearer to the user of the machine is nearer here, too. */
const positionsOf = (points: readonly SurfacePoint[]) =>
  new BufferAttribute(Float32Array.from(points.flatMap(({ x, y, z }) => [x, z, y])), 3)

/** About twenty lines each way, and the edges. */
const isDrawn = (index: number, count: number) => index % Math.ceil(count / 20) === 0 || index === count - 1

/** The surface and its lines, on one set of points. */
export class SurfaceObjects {
  readonly surface: Mesh<BufferGeometry, ShaderMaterial>
  readonly lines: LineSegments<BufferGeometry, LineBasicMaterial>
  /**
   * The material holds this same object, so a value that is set here later reaches the shader
   * without touching the material.
   */
  private readonly uniforms = {
    steep: { value: STEEPEST_DEGREES },
    picture: { value: null as CanvasTexture | null },
    pictureBox: { value: new Vector4() },
  }

  constructor() {
    // The offset pushes the surface a little back in depth. The wires share its points exactly and
    // would flicker through it otherwise.
    const material = new ShaderMaterial({
      uniforms: this.uniforms,
      vertexShader: SURFACE_VERTEX,
      fragmentShader: SURFACE_FRAGMENT,
      side: DoubleSide,
      polygonOffset: true,
      polygonOffsetFactor: 2,
      polygonOffsetUnits: 2,
    })
    this.surface = new Mesh(new BufferGeometry(), material)
    this.lines = new LineSegments(
      new BufferGeometry(),
      new LineBasicMaterial({ color: 0x555555, transparent: true, opacity: 0.35 }),
    )
  }

  /**
   * The grid needs at least one line, and all lines as long as the first: a point's number is its
   * line times that length, plus its index.
   */
  build({ lines, designAt }: SurfaceGrid): void {
    const points = lines.flat()
    const positions = positionsOf(points)
    const across = lines[0].length
    const [triangles, edges]: number[][] = [[], []]
    for (let line = 0; line < lines.length; line++)
      for (let index = 0; index < across; index++) {
        const at = line * across + index
        const hasNext = index + 1 < across
        const hasNextLine = line + 1 < lines.length
        // Wires are thinned out, triangles are not. With 50 lines the step is 3, so 0, 3, up to 48
        // are drawn, and 49 as the edge.
        if (hasNext && isDrawn(line, lines.length)) edges.push(at, at + 1)
        if (hasNextLine && isDrawn(index, across)) edges.push(at, at + across)
        // Two triangles fill each cell. With three points in a line, the first cell gives 0, 1, 3
        // and 3, 1, 4; both run the same way round, so that their normals agree.
        if (hasNext && hasNextLine) triangles.push(at, at + 1, at + across, at + across, at + 1, at + across + 1)
      }
    const design = lines.flatMap((line, i) =>
      line.flatMap((_, index) => {
        const { x, y } = designAt(i, index)
        return [x, y]
      }),
    )
    const { surface, lines: wires } = this
    surface.geometry.dispose()
    wires.geometry.dispose()
    surface.geometry = new BufferGeometry()
      .setIndex(triangles)
      .setAttribute('position', positions)
      .setAttribute(
        'slope',
        new BufferAttribute(
          Float32Array.from(points, ({ a }) => a),
          1,
        ),
      )
      .setAttribute('design', new BufferAttribute(Float32Array.from(design), 2))
    // Needs the index and the positions, so it comes last. Normals are averaged over the triangles
    // that share a point, which makes the shading smooth.
    surface.geometry.computeVertexNormals()
    wires.geometry = new BufferGeometry().setIndex(edges).setAttribute('position', positions)
  }

  lay(design: Drawing | undefined): void {
    const { picture, pictureBox } = this.uniforms
    picture.value?.dispose()
    picture.value = design ? new CanvasTexture(design.canvas) : null
    // The first row of the canvas then lies at 0, where the shader expects the smallest y of the
    // design. It has to be set before the texture is first uploaded.
    if (picture.value) picture.value.flipY = false
    // Without a design the box is all zeros, and the shader then leaves out the picture, which is
    // null.
    pictureBox.value.set(design?.x ?? 0, design?.y ?? 0, design?.width ?? 0, design?.height ?? 0)
  }
}

/**
 * The size of a point counts in device pixels, so 9 is multiplied by the ratio: 18 on a screen
 * with ratio 2. There is nothing to draw until `placeMarkers` has run.
 */
export function createMarkers(): Points<BufferGeometry, ShaderMaterial> {
  const material = new ShaderMaterial({
    uniforms: { size: { value: 9 * devicePixelRatio } },
    vertexShader: MARKER_VERTEX,
    fragmentShader: MARKER_FRAGMENT,
  })
  return new Points(new BufferGeometry(), material)
}

export function placeMarkers(
  markers: Points,
  points: readonly SurfacePoint[],
  isChosen: (index: number) => boolean,
): void {
  markers.geometry.dispose()
  markers.geometry = new BufferGeometry().setAttribute('position', positionsOf(points)).setAttribute(
    'chosen',
    new BufferAttribute(
      Float32Array.from(points, (_, index) => +isChosen(index)),
      1,
    ),
  )
}
