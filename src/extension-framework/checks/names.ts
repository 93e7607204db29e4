import { PROCESSING_MODE } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'

const CURVED: string[] = [PROCESSING_MODE.CURVE_PROCESS, PROCESSING_MODE.LASER_CYLINDER_CURVED_SURFACE]

const needsPerimeter = (ext: DeviceExt) => ext.processingMode === PROCESSING_MODE.LASER_CYLINDER && !ext.isRoller

function checkNames(
  ext: DeviceExt,
  curvedModes: string[],
  first: string[],
  own: string[],
  last: string[],
  without: string[],
) {
  return [
    ...(curvedModes.includes(ext.processingMode) ? ['curveModel'] : []),
    ...first,
    'elementCount',
    'boundary',
    ...(needsPerimeter(ext) ? ['rotateMultiple'] : []),
    ...own,
    ...last,
  ].filter((name) => !without.includes(name))
}

/** The checks of a job, an export and a framing, in their order, around the model's own. */
export const processCheckNames = (ext: DeviceExt, own: string[] = [], without: string[] = []): string[] =>
  checkNames(ext, CURVED, ['forceUpdate'], own, ['paramsHasSet'], without)

export const exportCheckNames = (ext: DeviceExt, own: string[] = [], without: string[] = []): string[] =>
  checkNames(ext, CURVED, [], own, [], without)

export const walkBorderCheckNames = (ext: DeviceExt, own: string[] = [], without: string[] = []): string[] =>
  checkNames(ext, [PROCESSING_MODE.CURVE_PROCESS], [], own, [], without)
