import { expect, test } from 'vitest'
import type { Job } from '@lathmere/framework'
import { isAsFocused, noteFocus } from './focus'
import type { Vr } from './info'

test('who has focused is not asked again, unless the mode, the piece or the place of the head is another one by then', () => {
  const page = { mode: 'LASER_PLANE', form: { thickness: 5, material: 1 } }
  const info = { z: 28.5 }
  const update = (news: object) => Object.assign(info, news)
  const machine = { info, update, app: { editor: { page } } } as unknown as Vr
  const isKnown = (changes: object) => isAsFocused(machine, { ...page, ...changes } as unknown as Job)
  noteFocus(machine)
  // Other modes may hold the head at other heights over the same piece.
  const changes = [{}, { mode: 'LASER_EXTENDER' }, { form: { thickness: 3, material: 1 } }]
  expect(changes.map(isKnown)).toEqual([true, false, false])
  // The page got another thickness while the head was on its way.
  noteFocus(machine, { thickness: 60, material: 1 })
  expect(isKnown({})).toBe(false)
  noteFocus(machine)
  info.z = 20
  expect(isKnown({})).toBe(false)
})
