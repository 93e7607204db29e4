import { PROCESSING_EVENT } from '@/common/enums'
import { mapDeviceStatus } from '@/common/device-status'
import type { DeviceExt } from './device-ext'

/** What the task list is told of a job. */
export interface ProcessTaskInfo {
  id?: string
  currentStatus?: string
  hasLaserElement?: boolean
  fileName?: string
  deviceName: string
  totalTime: unknown
  snCode?: string
  filePath: string
  imgUrl: string
  cannotReconnect: boolean
  finishTime: string
  extInstanceId: string
  manualSet: boolean
  processingMode: string
  processStartPoint?: string
  projectId?: string
}

export function taskDetails(ext: DeviceExt): ProcessTaskInfo {
  const { appContext, deviceInfo, config, taskDeviceInfo } = ext
  return {
    fileName: appContext.projectName,
    deviceName: `${config.id}-${deviceInfo.name ?? ''}`,
    totalTime: taskDeviceInfo.totalTime,
    snCode: deviceInfo.snCode,
    filePath: '',
    imgUrl: '',
    cannotReconnect: config.cannotReconnect ?? false,
    finishTime: new Date().toLocaleString(),
    extInstanceId: ext.instanceId,
    manualSet: false,
    processingMode: taskDeviceInfo.processingMode,
    processStartPoint: taskDeviceInfo.processStartPoint,
    projectId: appContext.projectId,
  }
}

/** Tells the task list how a job that this application has sent goes on. */
export async function reportJob(ext: DeviceExt, status: string): Promise<void> {
  const { deviceInfo, deviceContext } = ext
  const state = mapDeviceStatus(status, ext.config.process.processingStateMap, status)
  const { id: taskId } = ext.taskManager.getTask(deviceInfo.snCode)
  // Without an id this application has sent no job, or doesn't yet know after a restart which one it was.
  if (!taskId || (ext.supportTaskId && deviceInfo.taskId !== taskId)) return
  // A machine that is idle with a job's number still set has finished it.
  const isFinished = state === PROCESSING_EVENT.IDLE && !!deviceInfo.taskId
  if (!ext.hasUploadGcode || !(isFinished || ext.shouldHandleEvent.includes(state!))) return

  if (state === PROCESSING_EVENT.START_PROCESS && ext.firstStartProcess) {
    ext.firstStartProcess = false
    const record = taskDetails(ext)
    ext.currentProcessingData = record
    const tab = await deviceContext.postMessageToMain('GetTabInfo', { id: ext.appContext.projectId })
    record.filePath = tab?.url ?? ''
    record.imgUrl = ext.taskDeviceInfo.canvasSnapshotImg ?? ''
    record.hasLaserElement = ext.hasLaserElement
  }
  const record = (ext.currentProcessingData ??= taskDetails(ext))
  record.id = taskId
  record.currentStatus = isFinished ? PROCESSING_EVENT.FINISH_PROCESS : state
  record.finishTime = new Date().toLocaleString()
  deviceContext.postMessageToMain('GetProcessTaskInfo', { ...record })
}
