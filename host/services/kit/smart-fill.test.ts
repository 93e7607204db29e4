/*
 * Tests the search for like pieces on photos drawn as SVG, with `findPieces` running in the test's
 * own process. Requests and answers travel through JSON files, which `ask` writes and reads. The
 * calls build on each other: GetBox finds the piece under a point, and its box and tag are the
 * input for GetRegion and GetPoints. Expected values follow from the angles and places at which
 * the pieces were drawn.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { findPieces } from '../../kit/cameras/like-pieces'
import { createTestContext } from '../test-context'
import type { Kit } from './kit'
import { KitPaths } from './paths'
import { smartFillMethods } from './smart-fill'

const { context, remove } = createTestContext()
afterAll(remove)
const root = context.folders.root
/**
 * Drops the name of the job and hands the remaining arguments straight on.
 */
const processes = { run: (_: string, ...args: Parameters<typeof findPieces>) => findPieces(...args) }
const { smartFill } = smartFillMethods({ processes, paths: new KitPaths(context) } as unknown as Kit)
mkdirSync(join(root, 'fill'))

/**
 * The call names input.json, which in turn names the file with the payload and the one for the
 * answer. The method itself returns just a code, so the result has to be read from `answerFile`.
 */
async function ask(scene: string, payload: object, answerFile = join(root, 'fill/result.json')) {
  const input = { interface_func: scene, input_json_path: join(root, 'fill/get.json'), output_json_path: answerFile }
  writeFileSync(input.input_json_path, JSON.stringify(payload))
  writeFileSync(join(root, 'fill/input.json'), JSON.stringify(input))
  const paths = [{ attributeName: 'inputJsonPath', value: 'fill/input.json', isAbsolutePath: false }]
  expect(await smartFill({ uniqueId: 'a', funcName: 'FullInterFuncSync', payload: { paths } })).toEqual({ code: 0 })
  return JSON.parse(readFileSync(answerFile, 'utf8'))
}

/** A tag with a hole at its left end, 100 x 60 in size. */
const tag = (angle: number, x: number, y: number, colour = '#a86') =>
  `<path transform="translate(${x} ${y}) rotate(${angle})" fill="${colour}" fill-rule="evenodd" ` +
  `d="M-50 -30H50V30H-50ZM-42 -8h12v16h-12Z"/>`

async function photograph(name: string, body: string, scale = 1) {
  // The view box stays the same while the pixels grow, so at scale 2 a piece drawn at (100, 100)
  // lies at (200, 200) in the photo.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 500" width="${600 * scale}" height="${500 * scale}">`
  const file = join(root, 'fill', name)
  await sharp(Buffer.from(`${svg}<path fill="#ddd" d="M0 0H600V500H0Z"/>${body}</svg>`))
    .jpeg({ quality: 80 })
    .toFile(file)
  return file
}

test('the piece under the design is found, and the places of its point on the others', async () => {
  const others = [
    [33, 300, 100],
    [180, 450, 100],
    [-71, 120, 300],
  ]
  // The first tag is the one under the design. The last has the right shape but a pale colour, and
  // must not be counted as a match.
  const pieces = [tag(4, 100, 100), ...others.map(([angle, x, y]) => tag(angle, x, y)), tag(0, 450, 350, '#eee')].join(
    '',
  )
  // Same colour and nearly the same area as a tag, about 6082 against 5808, so neither of these
  // can tell it apart.
  const stranger = '<circle cx="300" cy="300" r="44" fill="#a86"/>'
  const bed = await photograph('bed.jpg', pieces + stranger)

  const { refer_box, process_tag } = await ask('GetBox', { img_path: bed, refer_point: [110, 95] })
  // Turned by 4 degrees, half the width is 50 cos 4° + 30 sin 4°, about 52, which gives 48 to 152
  // around 100. A precision of -0.8 allows about 3 pixels either way.
  expect(refer_box.map(Math.round)).toEqual([48, 67, 152, 133].map((side) => expect.closeTo(side, -0.8)))
  const { region } = await ask('GetRegion', { img_path: bed, refer_box, process_tag, match_thresh: 0.5 })
  // Left, top, right and bottom around all four matching tags, the first included: 48 is its left
  // side, 357 the lower end of the one at -71 degrees. The pale tag would have pushed the bottom
  // to 380.
  expect(region).toEqual([48, 48, 500, 357].map((side) => expect.closeTo(side, -0.8)))

  // A nearer photo, and a point beside the middle.
  const closeUp = await photograph('near.jpg', pieces + stranger, 2)
  const x = 30
  const y = 10
  // Turns the point (30, 10) of a tag along with it. For the tag at 180 degrees on (450, 100) that
  // is (420, 90), or (840, 180) in the nearer photo.
  const turned = (angle: number, left: number, top: number) => {
    const turn = (angle * Math.PI) / 180
    return [left + x * Math.cos(turn) - y * Math.sin(turn), top + y * Math.cos(turn) + x * Math.sin(turn)]
  }
  // The tag comes from the smaller photo, while box and point are doubled for this one. The box is
  // also 20 pixels wider on each side, so it need not fit tightly.
  const { xy_lists } = await ask('GetPoints', {
    img_path: closeUp,
    process_tag,
    match_thresh: 0.8,
    refer_box: refer_box.map((side: number, i: number) => side * 2 + (i < 2 ? -20 : 20)),
    refer_point: turned(4, 100, 100).map((value) => value * 2),
  })
  // Angles are relative to the first piece, which lies at 4 degrees: 33 becomes 29 and -71 becomes
  // -75.
  const wanted = others.map(([angle, left, top]) => [...turned(angle, left, top).map((value) => value * 2), angle - 4])
  expect(xy_lists).toHaveLength(3)
  // Compares by index, so the answer must list the places in the order of `others`. The limit of 4
  // holds for pixels and degrees alike.
  for (const [i, place] of wanted.entries())
    for (const [axis, value] of place.entries()) expect(Math.abs(xy_lists[i][axis] - value)).toBeLessThan(4)
})

test('slender pieces are found however they lie', async () => {
  // The first stick lies at 0 degrees; the others are shifted by 3.7, from 18.7 to 348.7, so none
  // of them is parallel to the edges of the photo.
  const turns = Array.from({ length: 24 }, (_, i) => 15 * i + Math.sign(i) * 3.7)
  // Six to a row and 95 apart, more than their length of 80, so they do not touch. One end is
  // pointed, which makes a half turn visible.
  const stick = (turn: number, i: number) =>
    `<path transform="translate(${(i % 6) * 95 + 52.3} ${Math.floor(i / 6) * 95 + 61.7}) rotate(${turn})" fill="#a86" d="M-40 -6H36L40 0 36 6H-40Z"/>`
  const img_path = await photograph('sticks.jpg', turns.map(stick).join(''))
  const { refer_box, process_tag } = await ask('GetBox', { img_path, refer_point: [52, 62] })
  const { xy_lists } = await ask('GetPoints', { img_path, refer_box, process_tag, match_thresh: 0.8 })
  // Brings negative angles into one range, so that -11.3 compares as 348.7.
  const found = xy_lists.map(([, , angle]: number[]) => (angle + 360) % 360)
  found.sort((a: number, b: number) => a - b)
  // The reference stick is not part of its own answer, hence the slice. A precision of -0.5 allows
  // about 1.6 degrees.
  expect(found).toEqual(turns.slice(1).map((turn) => expect.closeTo(turn, -0.5)))
})

test('a piece that is alone has no region, and a place beside all pieces no box', async () => {
  const img_path = await photograph('one.jpg', tag(0, 200, 200))
  const { refer_box, process_tag } = await ask('GetBox', { img_path, refer_point: [200, 200] })
  expect(await ask('GetRegion', { img_path, refer_box, process_tag })).toMatchObject({ region: [0, 0, 0, 0] })
  expect(await ask('GetPoints', { img_path, refer_box, process_tag })).toEqual({ xy_lists: [] })
  // The tag spans 150 to 250 across, so x = 400 hits bare background. That is an empty answer, not
  // an error.
  expect(await ask('GetBox', { img_path, refer_point: [400, 200] })).toEqual({ refer_box: [], process_tag: '' })
})

test('files that are named in files stay in the permitted folders', async () => {
  const request = { img_path: await photograph('one.jpg', tag(0, 200, 200)), refer_point: [200, 200] }
  // First the answer file lies outside, then the photo named in the payload. Both make the call
  // reject instead of returning a code.
  await expect(ask('GetBox', request, '../outside.json')).rejects.toThrow('leaves the permitted folders')
  await expect(ask('GetBox', { ...request, img_path: '../a.jpg' })).rejects.toThrow('leaves the permitted folders')
})
