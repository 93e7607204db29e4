import { readdirSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { SHAPE_LIBRARY, shapeGroups } from './shape-library'

test('the library and its files are the same', () => {
  const files = readdirSync('public/svg-shapes', { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative('public', join(parentPath, name)).replaceAll('\\', '/'))
  const listed = Object.values(SHAPE_LIBRARY).flatMap((group) => group.map(({ file }) => file))
  expect(listed).toHaveLength(213)
  expect(listed.sort()).toEqual(files.sort())
})

test('depth pictures are only offered for machines that can carve them', () => {
  const common = ['basic', 'festival', 'plant', 'animal', 'border', 'others']
  expect(shapeGroups(false)).toEqual(common)
  expect(shapeGroups(true)).toEqual([...common.slice(0, 4), 'embossment', ...common.slice(4)])
})
