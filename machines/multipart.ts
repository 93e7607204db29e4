import type { IncomingMessage } from 'node:http'

export class TooLarge extends Error {}

/**
 * Hands on what lies in the parts of a form, in order and joined, whatever their names are; a body that is no form is
 * handed on as it is. Nothing is held in memory but what may belong to a boundary.
 */
export async function readParts(request: IncomingMessage, take: (bytes: Buffer) => void, limit: number) {
  const named = /boundary="?([^";]+)"?/.exec(request.headers['content-type'] ?? '')
  let boundary = named ? Buffer.from('\r\n--' + named[1]) : null
  let rest: Buffer = Buffer.from(named ? '\r\n' : '')
  let place: 'before' | 'header' | 'content' | 'behind' = named ? 'before' : 'content'
  let size = 0
  let isFirst = true
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > limit) throw new TooLarge('The upload is too large')
    rest = Buffer.concat([rest, chunk])
    if (isFirst && !boundary && rest.toString('latin1', 0, 2) === '--') {
      // Some senders name the form but forget its boundary: the first line tells it.
      const end = rest.indexOf('\r\n')
      if (end < 0) continue
      boundary = Buffer.concat([Buffer.from('\r\n'), rest.subarray(0, end)])
      rest = Buffer.concat([Buffer.from('\r\n'), rest])
      place = 'before'
    }
    isFirst = false
    for (let moved = true; moved;) {
      moved = false
      if (place === 'header') {
        const end = rest.indexOf('\r\n\r\n')
        if (end < 0) break
        rest = rest.subarray(end + 4)
        place = 'content'
        moved = true
      } else if (!boundary) {
        take(rest)
        rest = Buffer.alloc(0)
      } else if (place !== 'behind') {
        const end = rest.indexOf(boundary)
        const safe = end < 0 ? Math.max(0, rest.length - boundary.length - 2) : end
        if (end >= 0 && rest.length < end + boundary.length + 2) break
        if (place === 'content' && safe) take(rest.subarray(0, safe))
        rest = rest.subarray(safe)
        if (end < 0) break
        place = rest.toString('latin1', boundary.length, boundary.length + 2) === '--' ? 'behind' : 'header'
        rest = rest.subarray(boundary.length)
        moved = true
      }
    }
  }
  if (place === 'content' && boundary) throw new Error('The form breaks off')
}
