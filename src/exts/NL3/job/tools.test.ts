import { expect, test } from 'vitest'
import { ELEMENTS } from '../catalogues'
import { toolElement } from './tools'

test('what is cut goes by no pen, though its project holds one for it', () => {
  const brushData = { brushWidth: 4, brushColor: '#00ff00' }
  const make = (pen: object) =>
    toolElement({ ...ELEMENTS.ACTIVE_KNIFE_CUT, ...pen } as never, 'ACTIVE_CUT', { blade: [] } as never, 0)
  expect(make({ brushData })).toEqual({ ...make({}), brushData })
})
