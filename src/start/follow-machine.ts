import { watch } from 'vue'
import type { Router } from 'vue-router'
import { appLogger } from '@/app/log/app-logger'
import { findService } from '@/app/services'

/** What a change of the machine, or of the machine that a project is made for, brings with it elsewhere. */
export function followMachine(router: Router): void {
  const projects = findService('projectStore')
  const machine = findService('deviceManager')

  if (projects)
    watch(
      () => projects.currentTempLmr,
      (project, previous) => {
        if (project?.tempFileId === previous?.tempFileId && project?.extInstanceId !== previous?.extInstanceId)
          findService('canvasStore')?.clearProjectCanvasBgImageMap()
      },
    )

  if (!machine) return
  watch([machine.extChange, () => machine.currentInstanceId], () => {
    projects?.updateCurrentTempLmrDeviceInfo().catch((error) => appLogger.warn('the machine of the project', error))
  })
  watch(
    () => !!machine.deviceInfo.calibModalVisible,
    (isWanted) => isWanted && void router.push('/laser-calibration'),
  )
  watch(
    () => !!machine.deviceInfo.resetInterrupt,
    (isInterrupted) => isInterrupted && findService('modal')?.showResetHomeModal?.(),
  )
  let lastModel = ''
  watch(
    [machine.extChange, () => machine.currentInstanceId],
    async () => {
      const { extId } = machine
      if (!extId || extId === lastModel) return
      lastModel = extId
      try {
        await findService('materialStore')?.getMaterialByProductId(false)
      } catch (error) {
        appLogger.warn('materials of the machine', error)
      }
    },
    { immediate: true },
  )
}
