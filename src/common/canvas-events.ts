import { PROCESSING_MODE, PROCESSING_TYPE } from './enums'

/**
 * What panels and tool bars ask of the canvas. Each class names itself: handlers are found by that name, and a minified
 * build may give two classes the same one.
 */

export const InsertType = { Text: 'text', File: 'file', Shape: 'shape', barcode: 'barcode', qrcode: 'qrcode' } as const
export type InsertType = (typeof InsertType)[keyof typeof InsertType]

export const QuickOp = {
  COPY: 'copy',
  PASTE: 'paste',
  CUT: 'cut',
  COPY_PASTE: 'copy_paste',
  DELETE: 'delete',
  CLIP_MASK: 'clip_mask',
  LOCK: 'lock',
} as const
export type QuickOp = (typeof QuickOp)[keyof typeof QuickOp]

export const BitMaskOpt = { none: 0, CREATE: 1, MODIFY: 2, RELEASE: 3, FINISH: 4 } as const
export type BitMaskOpt = (typeof BitMaskOpt)[keyof typeof BitMaskOpt]

export const ParamsTestType = { preview: 0, finish: 1, cancel: 2 } as const
export type ParamsTestType = (typeof ParamsTestType)[keyof typeof ParamsTestType]

export const MenuQuick = { lock: 0, show: 1, showAll: 2 } as const
export type MenuQuick = (typeof MenuQuick)[keyof typeof MenuQuick]

/** The mode whose parameters a knife processing type uses. */
export const processingTypeMapMode: Record<string, string> = {
  [PROCESSING_TYPE.KNIFE_CUTTING]: PROCESSING_MODE.KNIFE_CUT,
  [PROCESSING_TYPE.ACTIVE_DISC_PRESS]: PROCESSING_MODE.DISC_PRESS_CUT,
  [PROCESSING_TYPE.ACTIVE_KNIFE_CUT]: PROCESSING_MODE.ACTIVE_KNIFE_CUT,
}

export interface InsertData {
  type: InsertType
  cancelSelect?: boolean
  [field: string]: unknown
}

export class CnvEleInsertEvent {
  static readonly eventName = 'CnvEleInsertEvent'
  constructor(readonly data: InsertData) {}
}

export class CnvEleQuickOpEvent {
  static readonly eventName = 'CnvEleQuickOpEvent'
  constructor(
    readonly type: QuickOp,
    readonly options?: Record<string, unknown>,
  ) {}
}

export class CnvEleBitMaskOptEvent {
  static readonly eventName = 'CnvEleBitMaskOptEvent'
  constructor(readonly type: BitMaskOpt) {}
}

export class CnvBatchCreateEvent {
  static readonly eventName = 'CnvBatchCreateEvent'
  constructor(
    readonly type: string,
    readonly params: Record<string, unknown>,
  ) {}
}

export class FinishBatchCreateEvent {
  static readonly eventName = 'FinishBatchCreateEvent'
  constructor(readonly save: boolean) {}
}

export class CnvParamsTestEvent {
  static readonly eventName = 'CnvParamsTestEvent'
  constructor(
    readonly type: ParamsTestType,
    readonly params?: Record<string, unknown>,
  ) {}
}

export class UpDateAttributesEvent {
  static readonly eventName = 'UpDateAttributesEvent'
  constructor(
    readonly attr: Record<string, unknown>,
    readonly preloadTex?: boolean,
    readonly showLoading?: boolean,
  ) {}
}

export class OutlineEventEvent {
  static readonly eventName = 'OutlineEventEvent'
  constructor(readonly attr: Record<string, unknown>) {}
}

export class ClearOutlineEvent {
  static readonly eventName = 'ClearOutlineEvent'
  constructor(readonly clear?: boolean) {}
}

export class SwitchMultiSelectModeEvent {
  static readonly eventName = 'SwitchMultiSelectModeEvent'
  constructor(readonly isCancel?: boolean) {}
}

export class SelectAllEvent {
  static readonly eventName = 'SelectAllEvent'
}

export class VisibleEvent {
  static readonly eventName = 'VisibleEvent'
  constructor(readonly all?: boolean) {}
}

export class ResetInsertEvent {
  static readonly eventName = 'ResetInsertEvent'
}

export class FinishCurModeEvent {
  static readonly eventName = 'FinishCurModeEvent'
}

export class ExtractEvent {
  static readonly eventName = 'ExtractEvent'
  constructor(readonly onExtract: boolean) {}
}

export class CodeFillEvent {
  static readonly eventName = 'CodeFillEvent'
  constructor(readonly onCodeFill: boolean) {}
}

export class GraffitiEvent {
  static readonly eventName = 'GraffitiEvent'
  constructor(readonly onGraffiti: boolean) {}
}

export class ShowInvisible {
  static readonly eventName = 'ShowInvisible'
  constructor(readonly type: MenuQuick) {}
}

/** Hands the canvas view to the element that shows it. */
export class BinderUiRequestEvent {
  static readonly eventName = 'BinderUiRequestEvent'
  constructor(readonly data: { ele: HTMLElement; isResize?: boolean }) {}
}

export class StopCnvRequestEvent {
  static readonly eventName = 'StopCnvRequestEvent'
}

export class UndoCnvRequestEvent {
  static readonly eventName = 'UndoCnvRequestEvent'
}

export class RedoCnvRequestEvent {
  static readonly eventName = 'RedoCnvRequestEvent'
}

export class SetCanvasZoomEvent {
  static readonly eventName = 'SetCanvasZoomEvent'
  constructor(readonly scale: number) {}
}

// Editing the nodes of a path

export class EnterVecEditorEvent {
  static readonly eventName = 'EnterVecEditorEvent'
  constructor(readonly isPenMode?: boolean) {}
}

export class FinishVecEditorEvent {
  static readonly eventName = 'FinishVecEditorEvent'
}

export class DeleteNodeEvent {
  static readonly eventName = 'DeleteNodeEvent'
}

export class ChangeNodeTypeEvent {
  static readonly eventName = 'ChangeNodeTypeEvent'
  constructor(readonly type: 'STRAIGHT' | 'NO_MIRRORING' | 'MIRROR_ANGLE' | 'MIRROR_ANGLE_AND_LENGTH') {}
}

export class ChangeNodeAlignEvent {
  static readonly eventName = 'ChangeNodeAlignEvent'
  constructor(readonly type: string) {}
}

/** Takes up the scissors, or puts them down. */
export class CutToolEvent {
  static readonly eventName = 'CutToolEvent'
  constructor(readonly cut: boolean) {}
}
