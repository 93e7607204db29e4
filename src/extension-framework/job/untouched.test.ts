import { expect, test } from 'vitest'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import type { Job } from './job'
import { findUntouched } from './untouched'
import type { ElementValues } from './values'

const [SCORE, CUT] = ['VECTOR_ENGRAVING', 'VECTOR_CUTTING']
const OWN = 1
const MAKERS = 2

test.each<[name: string, material: number, type: string, values: ElementValues, found?: number]>([
  ["the model's first power", OWN, SCORE, { power: 1, speed: 20 }, 1],
  ['the strongest sample of an own card', OWN, SCORE, { power: 100, speed: 1 }, 100],
  ['that of the other light source', OWN, SCORE, { power: 60, speed: 5, processingLightSource: 'red' }, 60],
  ['another sample', OWN, SCORE, { power: 100, speed: 50 }],
  ['a cut', OWN, CUT, { power: 100, speed: 1 }],
  ["the maker's recommendation", MAKERS, SCORE, { power: 100, speed: 1 }],
])('%s', (_, material, processingType, values, found) => {
  const plan = (planType: string, power: number, speed: number, paraMatrix: object) => [
    { planType, power, speed, paraMatrix },
  ]
  const card = { matrixPoint: [[0, 0, 9, 9]] }
  const own = [...plan('blue', 100, 1, card), ...plan('red', 60, 5, card)]
  const materials = [
    { id: OWN, processingData: { [SCORE]: own, [CUT]: own } },
    { id: MAKERS, processingData: { [SCORE]: plan('blue', 100, 1, {}) } },
  ]
  const model = { types: [], elements: { [SCORE]: { power: 1 }, [CUT]: { power: 1 } }, info: MACHINE_INFO }
  const machine = createMachine(model as unknown as Model, createTestApp({ form: { materials } }).app)
  const params = { processingType, processingLightSource: 'blue', ...values }
  const job = { form: { material }, elements: [{ params, items: [{ id: 'a' }] }] } as unknown as Job
  expect(findUntouched(machine, job)?.value).toBe(found)
})
