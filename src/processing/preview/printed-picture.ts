import { BufferAttribute, BufferGeometry, DoubleSide, Mesh, ShaderMaterial, Texture } from 'three'
import { PRINT_FRAGMENT, PRINT_VERTEX } from './materials.glsl'
import type { Track } from './player'
import { readPicture, type PictureEntry } from './point-file'

/** Line on which the head crosses a picture, and the way that it has travelled at either side. */
interface Way {
  y: number
  left: number
  right: number
}

const FLAT = 0.01
/** The share of the picture's width that counts as all of it. */
const WHOLE = 0.9

function waysAcross({ x = 0, width = 0 }: PictureEntry, tracks: readonly Track[]): Way[] {
  const ways: Way[] = []
  for (const { distances, placeOf } of tracks)
    for (let i = 1; i < distances.length; i++) {
      const from = placeOf(i - 1)
      const to = placeOf(i)
      const [left, right] = from.x < to.x ? [i - 1, i] : [i, i - 1]
      const shared = Math.min(placeOf(right).x, x + width) - Math.max(placeOf(left).x, x)
      if (Math.abs(from.y - to.y) < FLAT && shared > WHOLE * width)
        ways.push({ y: to.y, left: distances[left], right: distances[right] })
    }
  return ways
}

/** A picture that appears stripe by stripe, from its lower edge on, as the head prints it. */
export async function createPrint(entry: PictureEntry, tracks: readonly Track[], clipDistance: { value: number }) {
  const { url, x = 0, y = 0, width = 0, height = 0, stripe = height } = entry
  const texture = new Texture(await readPicture(url))
  texture.flipY = false
  texture.needsUpdate = true
  const ways = waysAcross(entry, tracks)
  const [corners, shares, travelled]: number[][] = [[], [], []]
  for (let bottom = y + height; bottom > y + FLAT; bottom -= stripe) {
    const top = Math.max(bottom - stripe, y)
    // The head's place is that of the stripe's upper edge, which may lie above the picture.
    const way = ways.find((one) => Math.abs(one.y - (bottom - stripe)) < stripe / 2)
    const left = way?.left ?? 0
    const right = way?.right ?? 0
    const sides = { 0: left, 1: right }
    for (const [side, level] of [
      [0, top],
      [1, top],
      [0, bottom],
      [1, top],
      [1, bottom],
      [0, bottom],
    ] as const) {
      corners.push(x + side * width, level, 0)
      shares.push(side, 1 - (level - y) / height)
      travelled.push(sides[side])
    }
  }
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(Float32Array.from(corners), 3))
    .setAttribute('uv', new BufferAttribute(Float32Array.from(shares), 2))
    .setAttribute('travelled', new BufferAttribute(Float32Array.from(travelled), 1))
  const material = new ShaderMaterial({
    vertexShader: PRINT_VERTEX,
    fragmentShader: PRINT_FRAGMENT,
    transparent: true,
    side: DoubleSide,
    uniforms: { picture: { value: texture }, clipDistance },
  })
  return new Mesh(geometry, material)
}
