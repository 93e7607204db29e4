/*
 * Writes the machine program for a job's pictures. The generator hands out one entry for each plan
 * from planInk, and text goes to the writer only when the entry's write is called for a pass. Each
 * way of a stripe names its dot file first, then lowers the head, crosses the picture and lifts.
 */
import type { GcodeWriter } from '../gcode-writer'
import type { InkElement } from '../manifest'
import type { Planner } from '../planner'
import { planInk, type InkPlan } from './ink-plan'

const toThousandths = (value: number) => Math.round(value * 1000)

/** Prints pictures stripe by stripe. Their dots lie in files of their own, which the machine loads on the way. */
export const ink: Planner<InkElement> = {
  tool: 'ink',
  *plan({ manifest, writer }) {
    for (const plan of planInk(manifest.elements)) {
      const { element } = plan
      yield {
        element,
        write(pass) {
          // A first pass numbered 0 cleans the head; later numbers skip it.
          if (element.clean_before_job && !pass) cleanHead(writer, element)
          printStripes(writer, plan)
        },
      }
    }
  },
}

function cleanHead(writer: GcodeWriter, { spit_x = 0, spit_y = 0, spit_z = 0, F0, F3 }: InkElement): void {
  if (F0) writer.text(`G0 F${F0}\n`)
  writer.travel(toThousandths(spit_x), toThousandths(spit_y), undefined, F0)
  writer.set({ Z: toThousandths(spit_z) }, F3)
  writer.text('M450 S1\nM450 S9T2\n')
  writer.set({ Z: 0 }, F3)
}

function printStripes(writer: GcodeWriter, { element, columns, pitchX, stripes }: InkPlan): void {
  const { start_x, z_num, retract_height = 0, speed, F0, F3, F4 } = element
  // With start_x 10, 100 columns and a pitch of 0.1 the ends are 10000 and 20000.
  const ends = [toThousandths(start_x), toThousandths(start_x + columns * pitchX)]
  for (const { y, ways } of stripes)
    for (const { number, file, isBack } of ways) {
      // The copy matters: reverse works in place and would swap the ends for later ways too.
      const [from, to] = isBack ? [...ends].reverse() : ends
      writer.text(`#num:${number}\nM450 S7\nM450 S3 D${file}.mbd\n`)
      writer.travel(from, toThousandths(y), undefined, F0)
      writer.set({ Z: toThousandths(z_num) }, F3)
      writer.text('M450 S5\n')
      writer.travel(to, toThousandths(y), undefined, speed)
      writer.set({ Z: toThousandths(z_num - retract_height) }, F4)
      writer.text('#---------1---------\n')
    }
}
