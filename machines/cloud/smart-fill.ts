import { existsSync } from 'node:fs'
import sharp from 'sharp'
import { findPiecesOn, type PictureRequest } from '@/workers/algorithms/like-pieces'
import { photoFile } from './photos'
import type { Records } from './records'
import { asUser, Refusal, type Routes } from './routes'

type Pair = [x: number, y: number]

/** Request about a photo. Places are its pixels; they come under several names. */
interface Payload {
  scene: string
  image_url: string
  process_tag?: string
  match_thresh?: number
  refer_box?: PictureRequest['refer_box']
  full_box?: PictureRequest['refer_box']
  refer_points?: Pair[]
  global_pix_point_list?: Pair[]
  refer_local_pix?: Pair[]
  /**
   * Place on the bed where a photo begins that was stitched from close-ups (mm): its points are told in millimetres,
   * too.
   */
  refer_local_physical_pos?: Pair
}

interface Task {
  uid: number
  status: 'generating' | 'success' | 'failed'
  result?: object
  error_code?: string
}

const TASKS = '/smart-fill/v1/task/sf/hw2'
const NOT_FOUND = 404
/** Pixels of a stitched photo for a millimetre. */
const STITCHED = 10
/** Seconds that a photo takes, about. */
const WAIT_SECONDS = 2

/** Finds pieces on photos that look like one that a user has marked. */
export function smartFillRoutes(records: Records, baseUrl: () => string): Routes {
  const tasks = new Map<string, Task>()
  let count = 0

  async function solve(payload: Payload): Promise<object> {
    const { scene, image_url: url, process_tag, match_thresh, refer_local_physical_pos: corner } = payload
    const storage = `${baseUrl()}/photos/`
    const file = photoFile(records, decodeURIComponent(new URL(url).pathname).slice('/photos/'.length))
    if (!url.startsWith(storage) || !existsSync(file)) throw new Error('There is no such photo')
    const { data, info } = await sharp(file).flatten().toColourspace('srgb').raw().toBuffer({ resolveWithObject: true })
    const picture = { data, ...info }
    const [point] = payload.refer_local_pix ?? payload.refer_points ?? payload.global_pix_point_list ?? []
    const request = { refer_point: point, refer_box: payload.full_box ?? payload.refer_box, process_tag, match_thresh }
    if (scene === 'get_box') return findPiecesOn(picture, 'GetBox', request)
    if (scene === 'get_region') return findPiecesOn(picture, 'GetRegion', request)
    if (scene !== 'get_points') throw new Error(`${scene} is unknown`)
    const places = findPiecesOn(picture, 'GetPoints', request).xy_lists
    return {
      points: places.map(([x, y, angle]) => {
        const [placeX, placeY] = corner ? [corner[0] + x / STITCHED, corner[1] + y / STITCHED] : [x, y]
        return { point_x: placeX, point_y: placeY, angle }
      }),
    }
  }

  const create = asUser(({ user, body }) => {
    const id = String(++count)
    const task: Task = { uid: user.uid, status: 'generating' }
    tasks.set(id, task)
    solve(body).then(
      (result) => Object.assign(task, { status: 'success', result }),
      (error: Error) => Object.assign(task, { status: 'failed', error_code: error.message }),
    )
    return { task_id: id }
  })

  function find(id: string, uid: number): Task {
    const task = tasks.get(id)
    if (task?.uid !== uid) throw new Refusal(NOT_FOUND, 'There is no such task')
    return task
  }

  return {
    [`POST ${TASKS}`]: create,
    [`POST ${TASKS}/commit`]: create,
    [`POST ${TASKS}/cancel`]: asUser(({ user, body }) => {
      find(String(body.task_id), user.uid)
      return tasks.delete(String(body.task_id))
    }),
    [`GET ${TASKS}/*`]: asUser(({ user, path: [id] }) => {
      const { status, result, error_code = '' } = find(id, user.uid)
      return { status, result, error_code, estimated_wait_time: status === 'generating' ? WAIT_SECONDS : 0 }
    }),
  }
}
