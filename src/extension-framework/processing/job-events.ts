import type { DeviceExt } from '../core/device-ext'
import type { ProcessingStep } from './job-state'

/** What the job screens ask of their view model. The names survive minified builds. */

export class AddProcessEvent {
  static readonly eventName = 'AddProcess'
  constructor(
    readonly ext: DeviceExt,
    readonly taskId = '',
  ) {}
}
export class CalculateGCodeEvent {
  static readonly eventName = 'CalculateGCode'
  constructor(readonly taskId = '') {}
}
export class UploadGCodeEvent {
  static readonly eventName = 'UploadGCode'
}
export class CancelUploadGCodeEvent {
  static readonly eventName = 'CancelUploadGCode'
}
export class PauseProcessEvent {
  static readonly eventName = 'PauseProcess'
}
export class CancelProcessEvent {
  static readonly eventName = 'CancelProcess'
}
export class RestartProcessEvent {
  static readonly eventName = 'RestartProcess'
}
export class RepeatProcessEvent {
  static readonly eventName = 'RepeatProcess'
}
export class UpdateReadyPopStateEvent {
  static readonly eventName = 'UpdateReadyPopState'
  constructor(readonly visible: boolean) {}
}
export class CheckBeforeProcessOnNL1Event {
  static readonly eventName = 'CheckBeforeProcessOnNL1'
}
export class CheckBeforeRestartProcessOnNL1Event {
  static readonly eventName = 'CheckBeforeRestartProcessOnNL1'
}
export class SaveProcessingPhotoEvent {
  static readonly eventName = 'SaveProcessingPhoto'
}
export class CloseSaveProcessingPhotoPopupEvent {
  static readonly eventName = 'CloseSaveProcessingPhotoPopup'
}
export class BackupProcessingFileEvent {
  static readonly eventName = 'BackupProcessingFile'
  constructor(readonly fileName: string) {}
}
export class MovingLaserHeadStatusEvent {
  static readonly eventName = 'MovingLaserHeadStatus'
  constructor(readonly movingLaserHeadStatus: boolean) {}
}
export class UpdateStepNameEvent {
  static readonly eventName = 'UpdateStepName'
  constructor(readonly stepName: ProcessingStep) {}
}
export class RemoveProcessEvent {
  static readonly eventName = 'RemoveProcess'
}
export class ResetProcessStateEvent {
  static readonly eventName = 'ResetProcessState'
}
export class SetGcodePathByIsShowCurrentEvent {
  static readonly eventName = 'SetGcodePathByIsShowCurrent'
  constructor(readonly isShowCurrent: boolean) {}
}
export class UpdateCurTaskTimeEvent {
  static readonly eventName = 'UpdateCurTaskTime'
}

/** The machine's answers to a backup, by their codes. */
export const BACKUP_FILE_RESULT: Record<number, string> = {
  0: 'device.qx402.file_save_success',
  1: 'device.qx402.file_already_exists',
  2: 'device.qx402.file_does_not_exist',
  3: 'device.qx402.space_is_not_enough',
  4: 'device.qx402.backup_failure',
}
