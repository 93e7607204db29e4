import {
  RenderTexture,
  type Container,
  type GlRenderTarget,
  type GlRenderTargetAdaptor,
  type Renderer,
  type WebGLRenderer,
} from 'pixi.js'
import { sleep } from '@/common/timing'
import { chainMatrices, createMatrix, matrixOfTransform, type Matrix2D, type Rect } from '@/geometry'
import { toMatrix } from './matrix'

/** Milliseconds between two looks at the graphics card. */
const POLL_INTERVAL_MS = 10

export interface PixelOptions {
  /** The part to be drawn, in the space to which `matrix` leads. */
  region: Rect
  /** The object's place; by default its place in its parent. */
  matrix?: Matrix2D
  /** Pixels a unit. */
  resolution?: number
}

/** Draws an object alone, hidden ones too, and hands the picture over; colours are multiplied by their alpha. */
function drawAlone<T>(
  renderer: Renderer,
  object: Container,
  { region, matrix = matrixOfTransform(object), resolution = 1 }: PixelOptions,
  take: (target: RenderTexture, width: number, height: number) => T,
): T {
  const width = Math.max(1, Math.round(region.width * resolution))
  const height = Math.max(1, Math.round(region.height * resolution))
  const toPixels = createMatrix(resolution, 0, 0, resolution, -region.x * resolution, -region.y * resolution)
  const target = RenderTexture.create({ width, height, resolution: 1, antialias: renderer.view.antialias })
  const { visible, isRenderGroup } = object
  try {
    object.visible = true
    const transform = toMatrix(chainMatrices(matrix, toPixels))
    renderer.render({ container: object, target, transform, clearColor: [0, 0, 0, 0] })
    return take(target, width, height)
  } finally {
    object.visible = visible
    object.isRenderGroup = isRenderGroup
    target.destroy(true)
  }
}

/** Draws an object alone, hidden ones too, and reads its pixels; colours are not multiplied by their alpha. */
export const readPixels = (renderer: Renderer, object: Container, options: PixelOptions): ImageData =>
  drawAlone(renderer, object, options, (target, width, height) => {
    const { pixels } = renderer.texture.getPixels(target)
    return new ImageData(divideByAlpha(new Uint8ClampedArray(pixels)), width, height)
  })

/** Reads the pixels of an object as it is now, without keeping the page waiting for the graphics card. */
export async function readPixelsLater(
  renderer: WebGLRenderer,
  object: Container,
  options: PixelOptions,
): Promise<ImageData> {
  if (renderer.context.webGLVersion < 2) return readPixels(renderer, object, options)
  const { gl, renderTarget } = renderer
  const buffer = gl.createBuffer()
  const size = drawAlone(renderer, object, options, (target, width, height) => {
    const drawn = renderTarget.getGpuRenderTarget(renderTarget.getRenderTarget(target)) as GlRenderTarget
    const adaptor = renderTarget.adaptor as GlRenderTargetAdaptor
    adaptor.bindFramebuffer(drawn.resolveTargetFramebuffer)
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
    gl.bufferData(gl.PIXEL_PACK_BUFFER, 4 * width * height, gl.STREAM_READ)
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0)
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
    return { width, height }
  })
  const done = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  gl.flush()
  try {
    while (done && gl.clientWaitSync(done, 0, 0) === gl.TIMEOUT_EXPIRED) await sleep(POLL_INTERVAL_MS)
    if (gl.isContextLost()) throw new Error('The graphics card was lost')
    const pixels = new Uint8ClampedArray(4 * size.width * size.height)
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
    gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, pixels)
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
    return new ImageData(divideByAlpha(pixels), size.width, size.height)
  } finally {
    gl.deleteSync(done)
    gl.deleteBuffer(buffer)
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
