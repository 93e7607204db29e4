import { expect, test } from 'vitest'
import { buildDeviceMaterialList } from './match'

const para = (planType: string, watts: number) => ({
  id: watts,
  planType,
  power: 70,
  speed: 100,
  laserPower: { code: watts },
  deviceMode: { code: 'two lasers' },
  processingType: { code: 'LINE' },
})

test('a plan for one of two light sources brings that light source', () => {
  const needs = { identifier: 'two lasers', power: [10, 2], deviceMode: '' }
  const defaultElementValues = { LINE: { power: 1, speed: 1, processingLightSource: 'blue' } }
  const record = { id: 1, machineParas: [para('blue', 10), para('red', 2)] }
  const [{ processingData }] = buildDeviceMaterialList([record], { ...needs, defaultElementValues })
  expect(processingData?.LINE).toMatchObject([{ processingLightSource: 'blue' }, { processingLightSource: 'red' }])
})

test('a grey picture gets the power of its material', () => {
  const recommended = (para: object) => {
    const record = {
      id: 1,
      machineParas: [{ id: 1, processingType: { code: 'GREY' }, deviceMode: { code: 'any' }, ...para }],
    }
    const defaultElementValues = { GREY: { power: 10, powerMinMaxRange: [3, 10] } }
    const needs = { identifier: 'any', deviceMode: '', defaultElementValues }
    return buildDeviceMaterialList([record], needs)[0].processingData?.GREY[0].powerMinMaxRange
  }
  expect(recommended({ power: 50 })).toEqual([3, 50])
  expect(recommended({ power: 2 })).toEqual([1, 2])
  expect(recommended({ power: 50, powerMinMaxRange: [20, 50] })).toEqual([20, 50])
})
