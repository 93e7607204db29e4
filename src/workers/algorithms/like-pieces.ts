import { toFixedNumber } from '@/common/numbers'
import { type Blob, compareOutlines, findBlobs, findLikeShapes, samePlaceOn, shapeAt } from './match-shapes'

type Box = [left: number, top: number, right: number, bottom: number]

/** Request about a photo. All places are its pixels. */
export interface PictureRequest {
  refer_point?: [x: number, y: number]
  refer_box?: Box
  /** The reference's outline as an earlier answer gave it; other photos may show it larger. */
  process_tag?: string
  /** 1 finds only what looks the same. */
  match_thresh?: number
}

const USUAL_MATCH = 0.75

/** Finds pieces on the bed that look like a reference. */
const SCENES = {
  /** The piece under a point; an empty box when none lies there. */
  GetBox(pieces: Blob[], { refer_point: [x, y] = [NaN, NaN] }: PictureRequest) {
    const piece = shapeAt(pieces, x, y)
    return {
      refer_box: piece?.box ?? [],
      process_tag: piece ? JSON.stringify(Array.from(piece.profile, (distance) => toFixedNumber(distance, 2))) : '',
    }
  },
  /** The box around all like pieces, the reference among them; zeros when it is alone. */
  GetRegion(pieces: Blob[], request: PictureRequest) {
    const reference = findReference(pieces, request)
    const like = reference ? findLikeShapes(pieces, reference, mostDifference(request)) : []
    const boxes = [...(reference ? [reference] : []), ...like.map(({ shape }) => shape)].map(({ box }) => box)
    const region: Box = [
      Math.min(...boxes.map(([left]) => left)),
      Math.min(...boxes.map(([, top]) => top)),
      Math.max(...boxes.map(([, , right]) => right)),
      Math.max(...boxes.map(([, , , bottom]) => bottom)),
    ]
    return { region: like.length ? region : [0, 0, 0, 0], process_tag: request.process_tag ?? '' }
  },
  /** Places of the reference's point on each of the others, and their turns against it. */
  GetPoints(pieces: Blob[], request: PictureRequest) {
    const reference = findReference(pieces, request)
    if (!reference) return { xy_lists: [] }
    const [x, y] = request.refer_point ?? [reference.cx, reference.cy]
    return {
      xy_lists: findLikeShapes(pieces, reference, mostDifference(request)).map((like) => {
        const place = samePlaceOn(like, reference, { x, y })
        return [place.x, place.y, like.angle]
      }),
    }
  },
}

type PiecesScene = keyof typeof SCENES

export const isPiecesScene = (name: string): name is PiecesScene => Object.hasOwn(SCENES, name)

/** Red, green and blue, by rows. */
interface Picture {
  data: ArrayLike<number>
  width: number
  height: number
}

export const findPiecesOn = <Scene extends PiecesScene>(
  { data, width, height }: Picture,
  scene: Scene,
  request: PictureRequest,
) => SCENES[scene](findBlobs(data, width, height), request) as ReturnType<(typeof SCENES)[Scene]>

const mostDifference = ({ match_thresh = USUAL_MATCH }: PictureRequest) => (1 - match_thresh) / 3

/** The piece that fills the box best and has the outline that was found first. */
function findReference(pieces: Blob[], { refer_box, process_tag }: PictureRequest): Blob | undefined {
  if (!refer_box) return undefined
  const outline = process_tag ? Float32Array.from(JSON.parse(process_tag) as number[]) : undefined
  let reference: Blob | undefined
  let best = 0
  for (const piece of pieces) {
    const shared = sharedPart(piece.box, refer_box)
    const fit = shared && shared * (outline ? likenessOf(outline, piece.profile) : 1)
    if (fit <= best) continue
    best = fit
    reference = piece
  }
  return reference
}

/** Share of two boxes that both cover, up to 1. */
function sharedPart(a: Box, b: Box): number {
  const area = ([left, top, right, bottom]: Box) => Math.max(right - left, 0) * Math.max(bottom - top, 0)
  const shared = area([Math.max(a[0], b[0]), Math.max(a[1], b[1]), Math.min(a[2], b[2]), Math.min(a[3], b[3])])
  return shared / (area(a) + area(b) - shared)
}

/** Up to 1, whatever the sizes. */
function likenessOf(outline: Float32Array, other: Float32Array): number {
  const sum = (profile: Float32Array) => profile.reduce((sum, value) => sum + value, 0)
  const scale = sum(outline) / sum(other)
  const { difference } = compareOutlines(
    outline,
    other.map((distance) => distance * scale),
  )
  return Math.max(1 - difference, 0)
}
