import { expect, test } from 'vitest'
import type { Point } from '@/geometry'
import { Fingers } from './fingers'

/** What a tool hears while pointers go these ways: "down 1 40" is the first one's press at 40 px. */
function hear(pointerType: string, ways: string) {
  const heard: string[] = []
  const shown = { placeOf: ({ clientX: x }: PointerEvent) => ({ x, y: 0 }), moveBy() {}, zoomBy() {} }
  const press = {
    move: ({ x }: Point) => heard.push(`move ${x}`),
    end: (at?: Point) => heard.push(at ? `end ${at.x}` : 'given up'),
  }
  const fingers = new Fingers(
    shown as never,
    () => true,
    () => press,
  )
  for (const way of ways.split(', ')) {
    const [name, pointerId, x] = way.split(' ')
    const event = { type: `pointer${name}`, pointerType, pointerId, clientX: Number(x), button: 0 }
    fingers[name as 'down' | 'move' | 'up']({ ...event, currentTarget: { setPointerCapture() {} } } as never)
  }
  return heard.join(', ')
}

test.each([
  ['a trembling tap', 'touch', 'down 1 0, move 1 4, up 1 4', 'end 4'],
  ['a finger', 'touch', 'down 1 0, move 1 6, move 1 9, move 1 3, up 1 3', 'move 9, move 3, end 3'],
  ['no pinch', 'touch', 'down 1 0, move 1 6, down 2 90, move 1 -50, up 2 90, move 1 0, up 1 0', 'given up'],
  ['a mouse', 'mouse', 'down 1 0, move 1 2, up 1 2', 'move 2, end 2'],
])('a tool follows %s', (_name, pointerType, ways, heard) => {
  expect(hear(pointerType, ways)).toBe(heard)
})
