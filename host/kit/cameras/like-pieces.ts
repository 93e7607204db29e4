import { findPiecesOn, isPiecesScene, type PictureRequest } from '@/workers/algorithms/like-pieces'
import { sharp } from '../../files/sharp'
import { JobError } from '../manifest'

export interface PiecesRequest extends PictureRequest {
  img_path: string
}

/** Finds pieces on a photo that look like a reference. */
export async function findPieces(scene: string, request: PiecesRequest): Promise<object> {
  if (!isPiecesScene(scene)) throw new JobError('not supported')
  const { data, info } = await sharp(request.img_path)
    .flatten({ background: '#fff' })
    .toColourspace('srgb')
    .raw()
    .toBuffer({ resolveWithObject: true })
  return findPiecesOn({ data, ...info }, scene, request)
}
