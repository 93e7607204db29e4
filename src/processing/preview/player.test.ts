/*
 * Tests the player and the head's place without a display. The stubbed requestAnimationFrame keeps
 * the one pending callback in showFrame; calling that lets 17 milliseconds pass and runs it. As
 * the player asks for its next frame itself, a loop over showFrame runs until the player cancels.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { headPlace, PathPlayer, type Section } from './player'

let showFrame: (() => void) | undefined
let time = 0
vi.stubGlobal('requestAnimationFrame', (callback: (time: number) => void) => {
  showFrame = () => {
    // Cleared before the callback, which asks for a new frame; clearing afterwards would lose that
    // request.
    showFrame = undefined
    // 17 is more than the player's step time of 16, so each frame moves the head and frames count
    // as steps.
    callback((time += 17))
  }
  return 1
})
vi.stubGlobal('cancelAnimationFrame', () => {
  showFrame = undefined
})
beforeEach(() => {
  showFrame = undefined
})

/** A way along the X axis, in one track or several. */
const way = (...tracks: number[][]) =>
  tracks.map((distances) => ({ distances, placeOf: (index: number) => ({ x: distances[index], y: 0 }) }))

function play(...ways: ReturnType<typeof way>[]) {
  const shown: number[] = []
  const sections = ways.map((tracks, index): Section => ({
    tracks,
    reveal: (distance) => {
      shown[index] = distance
    },
  }))
  const heads: (number | undefined)[] = []
  const player = new PathPlayer(sections, (_position, head) => heads.push(head?.x))
  const playToEnd = () => {
    player.play()
    let frames = 0
    for (; showFrame; frames++) showFrame()
    return frames
  }
  return { player, shown, heads, playToEnd }
}

test('programs are shown whole, and drawn one after another when played', () => {
  const { player, shown, heads, playToEnd } = play(way([0, 20], [20, 50]), way(), way([0, 30]))
  expect(player.total).toBe(80)
  expect(player.position).toBe(0)
  expect(shown).toEqual([50, 0, 30])

  player.goTo(60)
  expect(player.position).toBe(60)
  expect(shown).toEqual([50, 0, 10])
  expect(heads.at(-1)).toBe(10)
  expect(playToEnd()).toBe(20)
  expect(player.position).toBe(80)
  expect(player.isPlaying).toBe(false)
  expect(shown).toEqual([50, 0, 30])

  // From the end it begins anew.
  player.speed = 40
  // Steps of 40 reach 80 in two frames; the third head comes from the jump back to 0.
  expect(playToEnd()).toBe(2)
  expect(heads.slice(-3)).toEqual([0, 40, 30])

  player.goTo(999)
  expect(player.position).toBe(80)
  player.showAll()
  expect(player.position).toBe(0)
  expect(shown).toEqual([50, 0, 30])
})

test.each([
  [0, 0],
  [15, 15],
  [20, 20],
  // Between two tracks the head moves from the one to the other.
  [25, 25],
  [45, 45],
  [60, undefined],
])('after %d units the head is at %s', (distance, x) => {
  // At 25 the second track is the first to reach so far, and its first point lies at 30: the head
  // is halfway from 20 to 30.
  expect(headPlace(way([0, 20], [30, 50]), distance)?.x).toBe(x)
})
