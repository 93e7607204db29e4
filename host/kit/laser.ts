/*
 * Chooses a motion for each step of the job and leaves the writing to the caller. Steps are made
 * one at a time, so a step must be written before the next is asked for: place reads the sink's
 * position at that moment.
 */
import { readLines } from './contours'
import { planSteps } from './job-order'
import { isPicture, type LaserElement } from './manifest'
import type { Planner } from './planner'
import { RasterMotion } from './raster-motion'
import { VectorMotion } from './vector-motion'

/** Burns lines and pictures. */
export const laser: Planner<LaserElement> = {
  tool: 'laser',
  async *plan({ manifest, folder, axes, sink }) {
    const { elements, params } = manifest
    const place = () => axes.toCanvas(sink.position)
    for (const { elements: together, contours } of planSteps(elements, params, folder, place)) {
      // The first element speaks for all, as only pictures share a step.
      const [element] = together
      const motion = isPicture(element)
        ? await RasterMotion.load(together, folder, axes, manifest.head)
        : new VectorMotion(element, contours ?? readLines(element, folder), axes, place(), params.enableAvoidSmoke)
      yield { element, write: (pass) => motion.write(sink, pass) }
    }
  },
}
