import { CanvasSource, ImageSource, Texture } from 'pixi.js'

/** A picture's texture. A photo is mostly shown much smaller than it is: smaller copies keep it from flickering. */
export function createPictureTexture(resource: HTMLImageElement | HTMLCanvasElement): Texture {
  const options = { autoGenerateMipmaps: true }
  const source =
    resource instanceof HTMLCanvasElement
      ? new CanvasSource({ resource, ...options })
      : new ImageSource({ resource, ...options })
  return new Texture({ source })
}
