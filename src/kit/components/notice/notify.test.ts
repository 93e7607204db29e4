import { expect, test } from 'vitest'
import { cardPlace } from './notify-stack'

test('older cards look out below the newest one, each smaller, and only two of them', () => {
  const cards = [80, 60, 80, 80].map((height) => ({ width: 300, height, top: 84 }))
  const places = cards.map((_, level) => cardPlace(cards, level))
  const lowerEdges = places.map(({ top, scaleY }, level) => Math.round(top + cards[level].height * scaleY))
  expect(lowerEdges).toEqual([164, 170, 176, 182])
  expect(places[2].scaleX).toBeCloseTo(0.9025)
  expect(places.map(({ isVisible }) => isVisible)).toEqual([true, true, true, false])
})
