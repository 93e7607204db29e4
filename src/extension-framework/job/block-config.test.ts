import { expect, test } from 'vitest'
import { completeElement } from './block-config'
import { defaultJobParams } from './values'

test('an element gets its head, its line for the laser and room to get up to speed', () => {
  const common = { speed: 6000, power: 300, x: 1, y: 5, enableBreakPoint: false }
  const picture = { ...common, processingType: 'BITMAP_ENGRAVING', dpi: [254, 254], cWidth: 10, cHeight: 10 }
  const area = { width: 400, height: 400 }
  const head = (config: string, isPicture: boolean) => `${isPicture ? 'picture' : 'line'}\n${config}`
  const complete = (element: object, direct = 'leftToRight') => {
    const params = { ...defaultJobParams(), accel: 2500, processDirection: { direct, angle: 0 } }
    return completeElement(element as never, params, { head, area })
  }
  expect(complete({ ...picture, powerMinMaxRange: [0, 600], bitmapMode: 'grayscale' })).toMatchObject({
    type: 'bitmap',
    overDist: 1,
    power: 600,
    head: 'picture\n# blockConfig={"powerFactor":0.6,"density":10,"power":[0,600],"bitmapMode":"grayscale","isVector":false}\n',
  })
  expect(complete({ ...picture, powerMinMaxRange: [0, 300] }, 'topToBottom').overDist).toBe(2)
  expect(complete({ ...common, processingType: 'VECTOR_CUTTING' })).toMatchObject({
    type: 'Vector',
    overDist: 0,
    tab_type: 'None',
    head: 'line\n# blockConfig={"powerFactor": 0.3, "isVector": true} \n',
  })
})
