import { expect, test } from 'vitest'
import { boundary } from '../checks/checks'
import { areaOfJob, centralAxis } from '../canvas/central-axis'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Area, Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { isInside } from './areas'
import type { Job, Page } from './job'

const BED: Area = { width: 400, height: 300 }

test.each<[string, Partial<Area>, [left: number, top: number, right: number, bottom: number], boolean]>([
  ['the whole bed', {}, [0, 0, 400, 300], true],
  ['rounding at each edge', {}, [-0.005, -0.005, 400.005, 300.005], true],
  ['a hundredth too far', {}, [0, 0, 400.01, 300], false],
  ['above the bed', {}, [0, -1, 10, 10], false],
  ['left of a start, within the right edge', { startX: 110 }, [109, 0, 200, 10], false],
  ['a start that is part of the width', { startX: 110 }, [110, 0, 400, 10], true],
  ['beyond the width, with a start', { startX: 110 }, [110, 0, 401, 10], false],
  ['beyond a measured end', { startY: 20, endX: 40, endY: 60 }, [0, 20, 41, 60], false],
  ['around a cylinder', { endlessSides: ['bottom'] }, [0, 0, 400, 900], true],
  ['around a cylinder, but beside it', { endlessSides: ['bottom'] }, [0, 0, 401, 900], false],
])('%s', (_, area, [left, top, right, bottom], isReached) => {
  expect(isInside({ left, top, right, bottom }, { ...BED, ...area })).toBe(isReached)
})

test('a job begins at the axis where the user has left it, unless a chuck holds the object', () => {
  const model: Partial<Model> = {
    id: 'ZZ1',
    info: MACHINE_INFO,
    area: () => BED,
    marks: (_info, page) => [centralAxis(page, { start: 110 })],
  }
  const machine = createMachine(model as Model, createTestApp().app)
  const page = (rotaryAttachmentType: string, axis?: number): Page => ({
    mode: 'LASER_CYLINDER',
    form: { rotaryAttachmentType },
    customData: { axis },
  })
  const box = { left: 100, top: 0, right: 200, bottom: 10 }
  const isRefused = (about: Page) =>
    boundary.refuses(machine, { job: { ...about, box, area: areaOfJob(machine, about) } as Job })
  expect([page('roller'), page('roller', 100), page('catch')].map(isRefused)).toEqual([true, false, false])
})
