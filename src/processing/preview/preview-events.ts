// What screens may ask of the toolpath preview. Minified builds would merge classes of one name.

export class StartRenderEvent {
  static readonly eventName = 'StartRenderEvent'
  constructor(
    readonly gCodeUrl: string | string[],
    /** A picture that stands for the toolpath. */
    readonly preViewPath: string,
    readonly container: HTMLElement,
  ) {}
}

export class TogglePlayEvent {
  static readonly eventName = 'TogglePlayEvent'
  constructor(readonly isForcePause = false) {}
}

export class UpdateProgressEvent {
  static readonly eventName = 'UpdateProgressEvent'
  constructor(readonly progress: number) {}
}

export class UpdateSpeedEvent {
  static readonly eventName = 'UpdateSpeedEvent'
  constructor(readonly speed: number) {}
}

export class ToggleShowRedLineEvent {
  static readonly eventName = 'ToggleShowRedLineEvent'
  constructor(readonly movePathShow = true) {}
}

export class UpdateZoomEvent {
  static readonly eventName = 'UpdateZoomEvent'
  constructor(readonly isZoomOut: boolean) {}
}

export class FitToCenterEvent {
  static readonly eventName = 'FitToCenterEvent'
}

/** The next start builds the preview anew. */
export class PrepareReRenderEvent {
  static readonly eventName = 'PrepareReRenderEvent'
}

export class ToggleShowCurrentPreviewEvent {
  static readonly eventName = 'ToggleShowCurrentPreviewEvent'
  constructor(readonly isShow = false) {}
}

export class HideCrossMarkerEvent {
  static readonly eventName = 'HideCrossMarkerEvent'
}
