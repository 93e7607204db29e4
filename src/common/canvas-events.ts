/**
 * What screens ask of the canvas that is shown. Each class names itself: handlers are found by that name, and a
 * minified build may give two classes the same one.
 */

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

/** Takes up the scissors, or puts them down. */
export class CutToolEvent {
  static readonly eventName = 'CutToolEvent'
  constructor(readonly cut: boolean) {}
}
