import { expect, test } from 'vitest'
import type { Job } from '@lathmere/framework'
import { describeRun } from './package'
import { runsOf } from './tasks'

/** Elements as "head", "head value" or "head value layer". */
const jobOf = (mode: string, ...elements: string[]) =>
  ({
    mode,
    elements: elements.map((text) => {
      const [processHead, value, layer_id] = text.split(' ')
      const tool = { laser: value, brush: value, officeBrush: value !== 'own' }
      return { params: { processHead, layer_id: Number(layer_id) || undefined, ...tool }, items: [] }
    }),
  }) as unknown as Job
const namesOf = (job: Job) =>
  runsOf(job).map(({ programs }) => programs.map(({ name }) => name.replace('_gcode.txt', '')))

test.each<[string, string[], string[][]]>([
  ['LASER_PLANE', ['LASER laser_10W', 'LASER laser_20W'], [['1-laser']]],
  ['FREE_COMBINATION', ['LASER laser_10W', 'LASER laser_20W'], [['1-laser_10W-laser'], ['1-laser_20W-laser']]],
  // One of each kind shares a run, in the order of the work.
  [
    'FREE_COMBINATION',
    ['LASER 1', 'ACTIVE_CUT', 'BRUSH red', 'PRINTER'],
    [['1-print', '1-red-brush'], ['1-active_cut'], ['1-1-laser']],
  ],
  ['FREE_COMBINATION', ['LASER 1', 'PASSIVE_KNIFE'], [['1-passive_knife', '1-1-laser']]],
  ['FREE_COMBINATION', ['PRINTER', 'BRUSH own'], [['1-print'], ['1-own-brush']]],
  // Layers are done by their numbers, and share nothing.
  ['FREE_COMBINATION', ['PRINTER x 10', 'BRUSH a 9'], [['9-a-brush'], ['10-print']]],
  ['FREE_COMBINATION', ['BRUSH ../../x'], [['1-x-brush']]],
])('in %s %j are done as %j', (mode, elements, runs) => {
  expect(namesOf(jobOf(mode, ...elements))).toEqual(runs)
})

test('the machine is told which head each program is for', () => {
  const [run, own] = runsOf(jobOf('FREE_COMBINATION', 'LASER a', 'PASSIVE_KNIFE', 'BRUSH own 2'))
  expect(describeRun(own).t_0.tool_type).toBe('Brush_Custom')
  expect(describeRun(run)).toEqual({
    task_total: 2,
    task_list: ['t_0', 't_1'],
    t_0: { cycle_num: 1, tool_type: 'Knife_Drived', file_name: '1-passive_knife_gcode.txt' },
    t_1: { cycle_num: 1, tool_type: 'Laser', file_name: '1-a-laser_gcode.txt' },
  })
})
