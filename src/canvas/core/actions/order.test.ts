import { expect, test, vi } from 'vitest'
import type { Display } from '../../scene/display/display'
import { ORDER_STEP, type OrderStep } from '../constants'
import type { CanvasParts } from '../parts'
import { moveSelectedInOrder } from './order'

const { TOP, END, UP } = ORDER_STEP

/** Letters are displays from back to front; those after a digit belong to the group of that number. */
function moveIn(before: string, selected: string, step: OrderStep) {
  const displays = before.split(' ').map((id, i) => {
    const groupTag = /\d/.test(id) ? `g-${id[0]}` : ''
    return { id, groupTag, zOrder: i + 1 } as Display
  })
  const record = vi.fn()
  const canvas = {
    elements: { find: () => [...displays], groups: {} },
    selection: { displays: displays.filter(({ id }) => selected.split(' ').includes(id)), groupTags: [] },
    transformer: { tellChange: vi.fn() },
    history: { record },
  }
  moveSelectedInOrder(canvas as unknown as CanvasParts, step)
  const after = displays.sort((a, b) => a.zOrder - b.zOrder).map(({ id }) => id)
  return { after: after.join(' '), isStep: record.mock.calls.length > 0 }
}

test.each([
  ['all of a layer, with the front part of a drawing', 'a 1b b 1c c', 'a b 1c', TOP, '1b 1c c a b'],
  ['the same to the back', 'c 1c b 1b a', 'a b 1c', END, 'b a c 1c 1b'],
  ['parts of a drawing keep their order', '1a 1b 1c d', '1a 1b', TOP, '1c 1a 1b d'],
  ['what is at the back already', 'a b c', 'a', END, 'a b c'],
  ['what is in front already', 'a b c', 'b c', UP, 'a b c'],
])('%s', (_, before, selected, step, after) => {
  expect(moveIn(before, selected, step)).toEqual({ after, isStep: after !== before })
})
