import { mapReplacer } from '@/common/map-json'
import { sleep } from '@/common/timing'

/** Pictures are many megabytes long and, as a rule, hold nothing that JSON would write in another way. */
const escapeText = (text: string) => (/["\\\p{Cc}]/u.test(text) ? JSON.stringify(text).slice(1, -1) : text)

/** Characters a part. */
const PART_LENGTH = 2 ** 19
/** Milliseconds after which the work of a page that is seen has its turn. */
const LONGEST_TURN = 12

const isList = (value: unknown): value is unknown[] | Map<unknown, unknown> =>
  Array.isArray(value) || value instanceof Map

/**
 * JSON text in parts: every picture is a part of its own, so that they are never held in one text. Joined, the parts
 * are the file. Thousands of elements are written one by one, and the page goes on meanwhile.
 */
export async function writeInParts(record: unknown): Promise<string[]> {
  // A text of the user may hold any mark but one that nobody can know beforehand.
  const mark = `<<<${crypto.getRandomValues(new Uint32Array(4)).join('-')}>>>`
  const parts: string[] = []
  let pieces: string[] = []
  let length = 0
  const endPart = () => {
    if (pieces.length) parts.push(pieces.join(''))
    pieces = []
    length = 0
  }
  const write = (text: string) => {
    pieces.push(text)
    length += text.length
    if (length > PART_LENGTH) endPart()
  }
  const writeValue = (value: unknown) => {
    const pictures: string[] = []
    const text = JSON.stringify(value, (key, inner) => {
      if (key !== 'base64' || typeof inner !== 'string' || !inner) return mapReplacer(key, inner)
      pictures.push(escapeText(inner))
      return mark
    })
    if (!pictures.length) return write(text ?? 'null')
    text.split(mark).forEach((between, i) => {
      write(between)
      if (i === pictures.length) return
      endPart()
      parts.push(pictures[i])
    })
  }

  const lists: (unknown[] | Map<unknown, unknown>)[] = []
  const frame = JSON.stringify(record, (key, value) => {
    if (key !== 'displays' || !isList(value)) return mapReplacer(key, value)
    lists.push(value)
    return mark
  }).split(`"${mark}"`)
  let turnBegan = performance.now()
  for (const [i, between] of frame.entries()) {
    write(between)
    const list = lists[i]
    if (!list) break
    write(list instanceof Map ? '{"dataType":"Map","value":[' : '[')
    let isFirst = true
    for (const item of [...list]) {
      if (!isFirst) write(',')
      isFirst = false
      writeValue(item)
      // A page that was put away would wait a second each time, and may be ended before it has saved.
      if (document.hidden || performance.now() - turnBegan < LONGEST_TURN) continue
      await sleep(0)
      turnBegan = performance.now()
    }
    write(list instanceof Map ? ']}' : ']')
  }
  endPart()
  return parts
}
