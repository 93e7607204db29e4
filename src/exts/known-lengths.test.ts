/*
 * Checks that a machine's entry checks let a complete form pass and stop the same form once its
 * last value is gone. Each row runs both ways on one fresh machine, and the last message told to
 * the user names the missing length.
 */
import { createMachine, passChecks, type Model, type PageForm } from '@lathmere/framework'
import { expect, test } from 'vitest'
import { createTestApp } from '@/extension-framework/machine/test-app'
import { model as hw1 } from './HW1'
import { model as hw2 } from './HW2'
import { model as nl1 } from './NL1'
import { model as nl3 } from './NL3'

const THICKNESS = 'device.process.thickness_is_empty'
const DISTANCE = 'device.process.focal_length_is_empty'
const GIRTH = 'device.process.catch_data_empty'

const MODELS: Record<string, Model<any, any>> = { nl1, nl3, hw1, hw2 }

test.each<[name: string, mode: string, missing: string | undefined, object]>([
  ['nl1', 'LASER_PLANE', THICKNESS, { thickness: 0 }],
  ['nl1', 'PASS_THROUGH', DISTANCE, { focalLength: 3 }],
  ['nl1', 'KNIFE_CUT', undefined, {}],
  ['nl3', 'LASER_PLANE', DISTANCE, { focalLen: 3 }],
  ['nl3', 'KNIFE_COMBINE', undefined, {}],
  ['hw1', 'LASER_PLANE', THICKNESS, { thickness: 3 }],
  ['hw1', 'LASER_CYLINDER', GIRTH, { diameter: 30 }],
  ['hw2', 'LASER_PLANE', THICKNESS, { thickness: 3 }],
  ['hw2', 'LASER_CYLINDER', DISTANCE, { rotaryAttachmentType: 'roller', focalLength: 3 }],
  ['hw2', 'LASER_CYLINDER', GIRTH, { focalLength: 3, rotaryAttachmentType: 'catch', perimeter: 90 }],
])('%s asks for the lengths of %s before anything else', async (name, mode, missing, complete) => {
  const model = MODELS[name]
  const { app, told } = createTestApp()
  const machine = createMachine(model, app)
  const enter = (form: PageForm) => passChecks(machine, model.entry ?? [], { page: { mode, form } })
  await enter(complete)
  // The value dropped is the one written last, so the order of keys in a row matters: {
  // focalLength: 3, rotaryAttachmentType: 'catch', perimeter: 90 } loses its perimeter. An empty
  // form stays empty, passes again, and gives the undefined its row expects.
  const incomplete = Object.fromEntries(Object.entries(complete).slice(0, -1))
  expect(
    await enter(incomplete).then(
      () => undefined,
      () => told.at(-1),
    ),
  ).toBe(missing)
})
