import { DIRECTION } from '@/common/enums'
import { toFixedNumber } from '@/common/numbers'
import type { DeviceExt } from '../core/device-ext'
import { formatTime } from '../util/time'

/** The comment lines in front of every program; our own readers find the job's place and pace in them. */
export function gcodeNote(ext: DeviceExt): string {
  const { config, deviceContext, dataParser, deviceInfo } = ext
  const { params } = dataParser.source
  const { id, offset, size, start, processMode, rotateMultiple = 1, transform = [] } = params
  const { left, top, width, height } = dataParser.boundingRect
  const extend = config.process.preview?.extendDirection?.[processMode]
  if (extend === DIRECTION.RIGHT) size.w = Math.max(size.w, left + width)
  if (extend === DIRECTION.BOTTOM) size.h = Math.max(size.h, top + height)

  const shown = (value: number) => toFixedNumber(value, 4)
  const positive = (value: number) => shown(Math.abs(value))
  const keys = [transform[0]?.targetKey, transform[1]?.targetKey].map((key = '') => key.toLowerCase())
  const timeConfig = config.process.timeConfig?.(processMode, deviceInfo.power)
  return [
    `# date=${formatTime(new Date())}`,
    `# version=${deviceContext.version}`,
    `# algorithmVersion=${deviceContext.algorithmVersion ?? ''}`,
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
