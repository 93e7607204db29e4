import type { HostContext, HostMethod } from '../../bridge/service'
import { replaceWith } from '../../files/replace-file'

interface Composition {
  /** The photo of which a region shows. */
  path1: string
  /** The picture that is laid over the region. */
  path2: string
  outPut: string
  x: number
  y: number
  width: number
  height: number
  zoomFactor: number
}

export function pictureMethods({ resolvePath }: HostContext): Record<string, HostMethod> {
  // Loaded with the first picture: it costs more to start than the rest of the host.
  const open = async (path: string) => (await import('sharp')).default(resolvePath(path))

  return {
    async processImages({ path1, path2, outPut, zoomFactor = 1, ...region }: Composition) {
      const left = Math.round(region.x)
      const top = Math.round(region.y)
      const width = Math.round(region.width)
      const height = Math.round(region.height)
      const size = { width: Math.round(width * zoomFactor), height: Math.round(height * zoomFactor) }
      const fitted = { ...size, fit: 'fill' as const }
      const overlay = await (await open(path2)).resize(fitted).png().toBuffer()
      const photo = (await open(path1)).extract({ left, top, width, height }).resize(fitted)
      await replaceWith(resolvePath(outPut, 'write'), (part) =>
        photo
          .composite([{ input: overlay }])
          .png()
          .toFile(part),
      )
      return true
    },
    async resizeAndSaveImage(from: string, to: string, width: number, height: number) {
      const background = '#fff'
      const whole = (await open(from)).flatten({ background }).resize({ width, height, fit: 'contain', background })
      const picture = whole.jpeg({ quality: 95 })
      await replaceWith(resolvePath(to, 'write'), (part) => picture.toFile(part))
      return true
    },
  }
}
