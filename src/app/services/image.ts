import { SilentService } from '../bridge/service'

export class ImageService extends SilentService {
  constructor() {
    super('qimage')
  }

  /** Makes a picture small enough for the canvas. */
  imageOptimize = (data: string) => this.request('imageOptimize', [data], 15_000)
}
