import { networkInterfaces } from 'node:os'
import type { CreateService } from '../bridge/service'
import { findFreePlace, photographBed, savePhoto } from './bed-photo'
import { filmCalibration } from './calibration-film'

/** Screens and small helpers that a phone has; a browser does some of them itself and asks only when it cannot. */
export const createNativeService: CreateService = (context) => {
  const { pagePath, settings } = context
  let clipboard = ''
  /** The last photo of each machine's bed, by serial number. */
  const photos = new Map<string, Awaited<ReturnType<typeof photographBed>>>()

  return {
    name: 'qnative',
    methods: {
      async takePicture(width: number, height: number, _model, _pictureWidth, _pictureHeight, _points, serial: string) {
        const photo = await photographBed(context, serial)
        photos.set(serial, photo)
        const area = { width, height }
        const imagePath = pagePath(await savePhoto(context, photo, area))
        return { imagePath, materialId: photo.materialId, ...(await findFreePlace(photo, area)) }
      },
      async correctPicture(
        width: number,
        height: number,
        _model,
        _pictureWidth,
        _pictureHeight,
        _points,
        serial: string,
      ) {
        const photo = photos.get(serial)
        return photo ? pagePath(await savePhoto(context, photo, { width, height })) : ''
      },
      startVideoRecordAndCorrect: (serial: string) => filmCalibration(context, serial),
      copyToPasteboard(text: string) {
        clipboard = text
        return true
      },
      pasteFromPasteboard: () => ({ type: 'text', content: clipboard }),
      pasteboardHaveContent: () => clipboard !== '',
      updateLanguageType(language: string) {
        settings.set('language', language)
        return true
      },
      isNetConnection: () =>
        Object.values(networkInterfaces())
          .flat()
          .some((address) => address && !address.internal),
      isAllowReviews: () => false,
      showAppReviews: () => false,
      generateImpactFeedback: () => true,
      deviceDidConnect: () => true,
      deviceWarning: () => true,
      needBackgroundTask: () => true,
    },
  }
}
