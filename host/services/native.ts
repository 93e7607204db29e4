import { networkInterfaces } from 'node:os'
import type { CreateService } from '../bridge/service'
import { photographBed } from './bed-photo'
import { filmCalibration } from './calibration-film'

/** Screens and small helpers that a phone has; a browser does some of them itself and asks only when it cannot. */
export const createNativeService: CreateService = (context) => {
  const { pagePath, settings } = context
  let clipboard = ''
  const photographed = new Set<string>()

  return {
    name: 'qnative',
    methods: {
      async takePicture(width: number, height: number, _model, _pictureWidth, _pictureHeight, _points, serial: string) {
        const path = await photographBed(context, serial, { width, height })
        photographed.add(serial)
        return { imagePath: pagePath(path) }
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
        return photographed.has(serial) ? pagePath(await photographBed(context, serial, { width, height })) : ''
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
