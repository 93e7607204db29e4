import { join } from 'node:path'
import type { CreateService } from '../bridge/service'
import { replaceWith } from '../files/replace-file'
import { sharp } from '../files/sharp'
import { uniqueStamp } from '../files/unique-name'

/** Longest side of a picture on the canvas, in pixels. */
const LARGEST = 4096

export const createImageService: CreateService = ({ folders, pagePath, resolvePath }) => ({
  name: 'qimage',
  methods: {
    /**
     * Turns any picture upright and into a form and size that a page can show. Width and height are those of the
     * original, since they say with the density how large the picture is.
     */
    async imageOptimize(path: string) {
      const picture = sharp(resolvePath(path)).autoOrient()
      const { autoOrient, density, hasAlpha } = await picture.metadata()
      const format = hasAlpha ? 'png' : 'jpeg'
      const target = join(folders.temp, `picture-${uniqueStamp()}.${format}`)
      await replaceWith(target, (part) =>
        picture
          .resize(LARGEST, LARGEST, { fit: 'inside', withoutEnlargement: true })
          .toFormat(format, { quality: 95 })
          .toFile(part),
      )
      return { path: pagePath(target), density, width: autoOrient.width, height: autoOrient.height }
    },
  },
})
