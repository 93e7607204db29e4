import { RenderTexture, type Container, type Renderer } from 'pixi.js'
import { chainMatrices, createMatrix, matrixOfTransform, type Matrix2D, type Rect } from '@/geometry'
import { toMatrix } from './matrix'

export interface PixelOptions {
  /** The part to be drawn, in the space to which `matrix` leads. */
  region: Rect
  /** The object's place; by default its place in its parent. */
  matrix?: Matrix2D
  /** Pixels a unit. */
  resolution?: number
}

/** Draws an object alone, hidden ones too, and reads its pixels; colours are not multiplied by their alpha. */
export function readPixels(renderer: Renderer, object: Container, options: PixelOptions): ImageData {
  const { region, matrix = matrixOfTransform(object), resolution = 1 } = options
  const width = Math.max(1, Math.round(region.width * resolution))
  const height = Math.max(1, Math.round(region.height * resolution))
  const toPixels = createMatrix(resolution, 0, 0, resolution, -region.x * resolution, -region.y * resolution)
  const target = RenderTexture.create({ width, height, resolution: 1, antialias: renderer.view.antialias })
  const { visible, isRenderGroup } = object
  try {
    object.visible = true
    const transform = toMatrix(chainMatrices(matrix, toPixels))
    renderer.render({ container: object, target, transform, clearColor: [0, 0, 0, 0] })
    const { pixels } = renderer.texture.getPixels(target)
    return new ImageData(divideByAlpha(new Uint8ClampedArray(pixels)), width, height)
  } finally {
    object.visible = visible
    object.isRenderGroup = isRenderGroup
    target.destroy(true)
  }
}

function divideByAlpha(pixels: Uint8ClampedArray<ArrayBuffer>): Uint8ClampedArray<ArrayBuffer> {
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3]
    if (alpha === 0 || alpha === 255) continue
    pixels[i] = (pixels[i] * 255) / alpha
    pixels[i + 1] = (pixels[i + 1] * 255) / alpha
    pixels[i + 2] = (pixels[i + 2] * 255) / alpha
  }
  return pixels
}
