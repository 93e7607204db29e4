import {
  CanvasSource,
  extensions,
  ExtensionType,
  ImageSource,
  Texture,
  TextureSource,
  type GlTexture,
  type GLTextureUploader,
} from 'pixi.js'

/** Rows of a picture (RGBA). */
interface Band {
  data: Uint8ClampedArray
  width: number
  height: number
}

function isOpaque(data: Uint8ClampedArray): boolean {
  for (let at = 3; at < data.length; at += 4) if (data[at] !== 255) return false
  return true
}

/** Pixels that never were on a canvas. */
class BandSource extends TextureSource<readonly Band[]> {
  override uploadMethodId = 'bands'
}

extensions.add({
  type: ExtensionType.TextureUploaderWebGL,
  name: 'bands',
  ref: {
    id: 'bands',
    upload({ resource, pixelWidth, pixelHeight }: BandSource, texture: GlTexture, gl: WebGL2RenderingContext) {
      const { target, internalFormat, format, type } = texture
      if (texture.width !== pixelWidth || texture.height !== pixelHeight)
        gl.texImage2D(target, 0, internalFormat, pixelWidth, pixelHeight, 0, format, type, null)
      let top = 0
      for (const { data, width, height } of resource) {
        // To multiply colours by their alpha takes as long as all the rest, and changes nothing in most photos.
        gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, !isOpaque(data))
        gl.texSubImage2D(target, 0, 0, top, width, height, format, type, data)
        top += height
      }
      gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true)
      texture.width = pixelWidth
      texture.height = pixelHeight
    },
  } satisfies GLTextureUploader,
})

function createSource(resource: HTMLImageElement | HTMLCanvasElement | readonly Band[]): TextureSource {
  // A photo is mostly shown much smaller than it is: smaller copies keep it from flickering.
  const options = { autoGenerateMipmaps: true }
  if (resource instanceof HTMLCanvasElement) return new CanvasSource({ resource, ...options })
  if (resource instanceof HTMLImageElement) return new ImageSource({ resource, ...options })
  const height = resource.reduce((sum, band) => sum + band.height, 0)
  return new BandSource({ resource, width: resource[0].width, height, ...options })
}

export const createPictureTexture = (resource: Parameters<typeof createSource>[0]): Texture =>
  new Texture({ source: createSource(resource) })
