import { newId, orAborted, sleep } from '@lathmere/common'
import type { MotifPlace } from '@lathmere/framework'
import type { Hw2 } from '../info'

interface Task {
  readonly status: string
  readonly estimated_wait_time?: number
  readonly result?: { readonly points?: readonly { point_x: number; point_y: number; angle?: number }[] }
  readonly error_code?: string
}

const TASKS = '/smart-fill/v1/task/sf/hw2'
const QUESTION_INTERVAL_MS = 1000
/** Seconds that the cloud needs besides those of which it tells. */
const CLOUD_DELAY_SECONDS = 3

/** Has the maker's cloud look for pieces on a photo. Answers places on the bed. */
export async function findInCloud(
  { app, model }: Hw2,
  photo: Blob,
  request: object,
  onWait: (seconds: number) => void,
  signal: AbortSignal,
): Promise<MotifPlace[]> {
  const { photos, requestAsUser, userId, log } = app
  const path = ['smartFillPrivate', model.id, userId, `${newId()}.jpeg`].join('/')
  const image_url = await photos.upload(photo, path, { signal })
  const data = { scene: 'get_points', image_url, ...request }
  const { task_id } = await requestAsUser<{ task_id: string }>({ method: 'post', url: TASKS, data })
  try {
    for (;;) {
      const task = await orAborted(requestAsUser<Task>({ url: `${TASKS}/${task_id}` }), signal)
      if (task.status === 'success')
        return (task.result?.points ?? []).map(({ point_x: x, point_y: y, angle = 0 }) => ({ x, y, angle }))
      if (task.status === 'failed') throw new Error(task.error_code || 'the cloud has failed')
      onWait((task.estimated_wait_time ?? 0) + CLOUD_DELAY_SECONDS)
      await orAborted(sleep(QUESTION_INTERVAL_MS), signal)
    }
  } catch (error) {
    if (signal.aborted)
      requestAsUser({ method: 'post', url: `${TASKS}/cancel`, data: { task_id } }).catch((reason) =>
        log.warn('the cloud goes on', reason),
      )
    throw error
  }
}
