import { expect, test } from 'vitest'
import { menuRows, nextRow } from './select-menu'
import { moveThumb, nearerThumb, valueAt, valueByKey } from './slider-values'

test('a slider stands on its steps, also where these are no whole binary numbers', () => {
  const kerf = { min: -1, max: 1, step: 0.01 }
  expect(valueAt(0.535, kerf)).toBe(0.07)
  expect([0, 1].map((share) => valueAt(share, kerf))).toEqual([-1, 1])
  expect(valueAt(1, { min: 10, max: 55, step: 10 })).toBe(55)
  expect(['ArrowRight', 'PageDown', 'Home', 'End', 'a'].map((key) => valueByKey(key, 0.29, kerf))).toEqual([
    0.3,
    0.19,
    -1,
    1,
    undefined,
  ])
})

test('of two thumbs the nearer one moves, and neither passes the other', () => {
  expect(nearerThumb([20, 80], 45)).toBe(0)
  expect(nearerThumb([100, 100], 60)).toBe(0)
  expect(nearerThumb([0, 0], 60)).toBe(1)
  expect(moveThumb([20, 80], 0, 90)).toEqual([80, 80])
  expect(moveThumb([20, 80], 1, 30)).toEqual([20, 30])
})

test('the keys of a menu pass over headings and what cannot be chosen', () => {
  const rows = menuRows([
    { label: 'a', value: 1 },
    { label: 'b', value: 2, disabled: true },
    { label: 'Group', children: [{ label: 'c', value: 3 }] },
  ])
  expect(rows.map(({ option }) => option.label)).toEqual(['a', 'b', 'Group', 'c'])
  expect(nextRow(rows, -1, 1)).toBe(0)
  expect(nextRow(rows, 0, 1)).toBe(3)
  expect(nextRow(rows, 3, 1)).toBe(3)
  expect(nextRow(rows, 3, -1)).toBe(0)
})
