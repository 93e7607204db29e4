import { toFixedNumber } from '@/common/numbers'
import type { Machine } from '../machine/machine'
import { formatTime } from '../util/time'
import type { JobParams } from './values'

/** The comment lines in front of every program; our own readers find the job's place and pace in them. */
export function gcodeNote({ model, info, app }: Machine, { mode }: { mode: string }, params: JobParams): string {
  const { id, offset, size, start, rotateMultiple = 1, transform = [] } = params
  const shown = (value: number) => toFixedNumber(value, 4)
  const positive = (value = 0) => shown(Math.abs(value))
  const keys = [transform[0]?.targetKey, transform[1]?.targetKey].map((key = '') => key.toLowerCase())
  const timeConfig = model.job.timeConfig?.(mode, info)
  return [
    `# date=${formatTime(new Date())}`,
    `# version=${app.version}`,
    '# algorithmVersion=',
    `# gc={"size":{"w":${positive(size.w)},"h":${positive(size.h)}}}`,
    `# gc={"offset":{"x":${shown(offset.x)},"y":${shown(offset.y)}}}`,
    `# gc={"start":{"x":${positive(start.x)},"y":${positive(start.y)}}}`,
    `# gc=${JSON.stringify({ ...(id && { id }), keys, rm: toFixedNumber(rotateMultiple, 2) })}`,
    `# timeConfig=${timeConfig ? JSON.stringify(timeConfig) : ''}`,
    'G90',
    'G0 F3000',
    '',
  ].join('\n')
}
