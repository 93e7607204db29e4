import type { Program } from '@lathmere/framework'
import { expect, it } from 'vitest'
import { workingTypeOf } from './working-type'

it.each([
  [['VECTOR_CUTTING', 'VECTOR_CUTTING'], 2],
  [['VECTOR_ENGRAVING', 'BITMAP_ENGRAVING'], 4],
  [['RELIEF'], undefined],
])('programs of %s are estimated as class %s', (types, workingType) => {
  const elements = types.map((processingType) => ({ params: { processingType }, items: [] }))
  expect(workingTypeOf({ name: '', elements } satisfies Program)).toEqual({ workingType })
})
