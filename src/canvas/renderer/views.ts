import { Bounds as RendererBounds, Mesh, MeshGeometry, Texture, type Container } from 'pixi.js'
import { emptyBounds, tessellateContours, type Bounds, type FillRule } from '@/geometry'

const ownViews = new WeakSet<Container>()

/** Marks an object as the picture of its parent: pointers pass through it, and lists of children leave it out. */
export function asOwnView<T extends Container>(view: T): T {
  view.eventMode = 'none'
  ownViews.add(view)
  return view
}

export const isOwnView = (object: Container): boolean => ownViews.has(object)

/** The children without those that only show the parent itself. */
export const sceneChildren = (container: Container): Container[] =>
  container.children.filter((child) => !ownViews.has(child))

/** Larger shapes are drawn by themselves: to copy them into the common buffer at every change would cost more. */
const LARGEST_SHARED = 4096

let noTexture = new Float32Array(1024)

function textureCoordinates(length: number): Float32Array {
  if (noTexture.length < length) noTexture = new Float32Array(length * 2)
  return noTexture.subarray(0, length)
}

/** A white shape that takes its colour from its tint. Its box is given: flattened curves would make it smaller. */
class ShapeView extends Mesh<MeshGeometry> {
  private readonly box: RendererBounds

  constructor(positions: Float32Array, indices: Uint32Array, topology: 'line-list' | 'triangle-list', box: Bounds) {
    const geometry = new MeshGeometry({ positions, indices, topology, uvs: textureCoordinates(positions.length) })
    geometry.batchMode = positions.length <= 2 * LARGEST_SHARED ? 'batch' : 'no-batch'
    super({ geometry, texture: Texture.WHITE })
    this.box = new RendererBounds(box.minX, box.minY, box.maxX, box.maxY)
    asOwnView(this)
  }

  override get bounds(): RendererBounds {
    return this.box
  }

  override destroy(): void {
    const { geometry } = this
    super.destroy()
    geometry.destroy(true)
  }
}

export type { ShapeView }

/** Lines along flat point lists, one pixel wide at any zoom. */
export function createHairlines(contours: readonly ArrayLike<number>[], box: Bounds): ShapeView {
  const lines = contours.filter((contour) => contour.length >= 4)
  const total = lines.reduce((sum, contour) => sum + contour.length, 0)
  const positions = new Float32Array(total)
  const indices = new Uint32Array(total - 2 * lines.length)
  let vertex = 0
  let at = 0
  for (const contour of lines) {
    positions.set(contour, vertex * 2)
    const last = vertex + contour.length / 2 - 1
    for (; vertex < last; vertex++) {
      indices[at++] = vertex
      indices[at++] = vertex + 1
    }
    vertex++
  }
  return new ShapeView(positions, indices, 'line-list', box)
}

/** The area within flat point lists; nothing when they enclose none. */
export function createFill(
  contours: readonly ArrayLike<number>[],
  fillRule: FillRule,
  box: Bounds = emptyBounds(),
): ShapeView | undefined {
  const triangles = tessellateContours({ contours, fillRule })
  if (!triangles?.elements.length) return undefined
  return new ShapeView(triangles.vertices, triangles.elements, 'triangle-list', box)
}
