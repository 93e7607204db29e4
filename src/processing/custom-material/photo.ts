import { newId } from '@/common/ids'
import { sleep } from '@/common/timing'
import { getApiBaseUrl } from '@/app/cloud/domains'
import { commitRecognitionTask, getRecognitionTaskStatus } from '@/app/cloud/endpoints'
import { getStoredUToken } from '@/app/cloud/token'
import { fileHelper } from '@/app/files/file-helper'
import { httpClient } from '@/app/http/client'
import { findGrid, type Box } from './find-grid'
import { squaresIn, type TestCard } from './test-card'

/** Photos are measured in a square of this many units. */
const SPACE = 180
const POLL_TIME = 2000
/** The photo has arrived, and is looked at. */
const UPLOADED = 0.8

export const RECOGNIZE_FAILED = 'Recognize Failed'

export interface FoundGrid {
  /** Address of the photo. */
  image: string
  points: Box[]
}

async function widthOf(address: string): Promise<number> {
  const image = new Image()
  image.src = address
  await image.decode()
  return image.naturalWidth
}

/** Piece of a material's first photo that lists show (pixels). */
const COVER = { x: 30, y: 30, size: 100 }

/** Answers the address at which the cloud keeps it. */
export async function uploadCover(photo: string): Promise<string> {
  const { data } = await httpClient.get<Blob>(photo, { responseType: 'blob' })
  const canvas = new OffscreenCanvas(COVER.size, COVER.size)
  canvas.getContext('2d')!.drawImage(await createImageBitmap(data), -COVER.x, -COVER.y)
  const path = fileHelper.getPath(`temporary/${newId()}.png`)
  await fileHelper.write(path, await canvas.convertToBlob())
  try {
    return await fileHelper.uploadLmrPhoto(getApiBaseUrl(), getStoredUToken(), path)
  } finally {
    await fileHelper.removeSync(path)
  }
}

/** Sends the photo of a burnt test card, cut to its frame, to the cloud, which finds the squares on it. */
export async function findGridOnPhoto(
  path: string,
  card: TestCard,
  { onProgress, signal }: { onProgress(share: number): void; signal: AbortSignal },
): Promise<FoundGrid> {
  const address = await fileHelper.uploadLmrPhoto(
    getApiBaseUrl(),
    getStoredUToken(),
    path,
    (share) => onProgress(Math.min(share, UPLOADED)),
    (cancel) => signal.addEventListener('abort', cancel, { once: true }),
  )
  const { task_id: id } = await commitRecognitionTask({ image_url: address })
  if (!id) throw new Error(RECOGNIZE_FAILED)
  for (;;) {
    signal.throwIfAborted()
    const { status, result, params } = await getRecognitionTaskStatus(id)
    if (status === 'failed' || (status === 'success' && !result?.boxes?.length)) throw new Error(RECOGNIZE_FAILED)
    if (status === 'success') {
      const image = result!.image || params?.image || address
      const width = await widthOf(image)
      signal.throwIfAborted()
      const boxes = (result!.boxes as Box[]).map((box) => box.map((length) => (length * SPACE) / width))
      const points = findGrid(squaresIn(card, SPACE), boxes)
      if (!points) throw new Error(RECOGNIZE_FAILED)
      return { image, points }
    }
    await sleep(POLL_TIME)
  }
}
