import { expect, test } from 'vitest'
import { buildDeviceMaterialList } from './match'

const para = (planType: string, watts: number) => ({
  ...{ id: watts, planType, power: 70, speed: 100, laserPower: { code: watts } },
  ...{ deviceMode: { code: 'two lasers' }, processingType: { code: 'LINE' } },
})

test('a plan for one of two light sources brings that light source', () => {
  const needs = { identifier: 'two lasers', power: [10, 2], deviceMode: '' }
  const defaultElementValues = { LINE: { power: 1, speed: 1, processingLightSource: 'blue' } }
  const record = { id: 1, machineParas: [para('blue', 10), para('red', 2)] }
  const [{ processingData }] = buildDeviceMaterialList([record], { ...needs, defaultElementValues })
  expect(processingData?.LINE).toMatchObject([{ processingLightSource: 'blue' }, { processingLightSource: 'red' }])
})
