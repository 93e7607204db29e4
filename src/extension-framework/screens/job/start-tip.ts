import { PROCESSING_MODE } from '@/common/enums'
import { ProductType, VR3Series } from '@/common/models'
import type { AnyExt } from './page-config'

const WITH_OPEN_COVER: string[] = [PROCESSING_MODE.LASER_PLANE, PROCESSING_MODE.LASER_CYLINDER]

/** How the job is started at a model that has no plain button. */
export function startTip({ id, dataSource }: AnyExt): string | undefined {
  if (VR3Series.includes(id)) return 'ipad.process.process_ready_tip1_vr3'
  if (id === ProductType.LX2 && !WITH_OPEN_COVER.includes(dataSource?.currentDeviceData?.mode))
    return 'ipad.process.process_ready_tip1_nl3'
}
