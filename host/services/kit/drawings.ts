/*
 * Passes pictures and outlines to the kit's processes under resolved paths. The methods that
 * return a path take it from the job's answer and translate it for the page; those wrapped in
 * `planned` answer with a code instead, so that a job at fault does not reject the call.
 */
import type { KitMethods } from '@/common/kit-calls'
import type { PictureRequest } from '../../kit/pictures'
import { planned, type Kit } from './kit'

/** Pictures and outlines on their way into a job. */
export function drawingMethods({ processes, paths }: Kit) {
  // Copies just the known fields. The mode comes separately, so `imageCv` sends none even if its
  // request holds one.
  function pictureRequest({ src, dst, width, height, threshold }: PictureRequest, mode?: string): PictureRequest {
    return { src: paths.read(src), dst: paths.write(dst), width, height, threshold, mode }
  }

  return {
    async process_path(path, tolerance) {
      // A tolerance that is missing or no number counts as 0; "0.5" becomes 0.5.
      return paths.page(await processes.run('closeDrawing', paths.write(path), Number(tolerance) || 0))
    },
    DilatePathSync: (source, distance, target) =>
      planned(() => processes.run('dilateDrawing', paths.read(source), Number(distance), paths.write(target))),

    imageCv: (request) => planned(() => processes.run('convertPicture', pictureRequest(request))),
    ditherCv: (request) => planned(() => processes.run('convertPicture', pictureRequest(request, request.mode))),

    // Without an alpha file the empty value is handed on as it is, because there is no path to
    // resolve.
    async bitmap_dataToGray(raw, alphaFile) {
      return paths.page(await processes.run('rawToGrey', paths.write(raw), alphaFile && paths.write(alphaFile)))
    },
    async bitmap_resize(path, width, height, toWidth, toHeight) {
      return paths.page(await processes.run('resizeGrey', paths.write(path), width, height, toWidth, toHeight))
    },
    // The height is not passed on. The default threshold stands in for undefined only, not for
    // null.
    async bitmap_calDataWithMode(mode, path, width, _height, threshold = 250) {
      return paths.page(await processes.run('ditherGrey', mode, paths.write(path), width, threshold))
    },
    async bitmap_grayDataToImg(path, width, height, alphaFile) {
      const alpha = alphaFile && paths.read(alphaFile)
      return paths.page(await processes.run('greyToPng', paths.write(path), width, height, alpha))
    },
    async bitmap_BytesArrayToImg(output, raw, width, height) {
      return paths.page(await processes.run('rawToPng', paths.write(output), paths.read(raw), width, height))
    },
  } satisfies Partial<KitMethods>
}
