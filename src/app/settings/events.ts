import type { UnitType } from '@/common/units'
import type { DebugData } from './debug-settings'
import type { CurveQuality, ImageFit } from './setting-manager'

/** What the settings screens send to their view model; each class names itself, as builds shorten class names. */

export class SetUnitEvent {
  static readonly eventName = 'SetUnitEvent'
  constructor(readonly unit: UnitType) {}
}

export class SetLanguageEvent {
  static readonly eventName = 'SetLanguageEvent'
  constructor(readonly lang: string) {}
}

export class GetSupportLanguageEvent {
  static readonly eventName = 'GetSupportLanguageEvent'
}

export class SetQualityEvent {
  static readonly eventName = 'SetQualityEvent'
  constructor(readonly quality: CurveQuality) {}
}

export class SetAutoSnappingEvent {
  static readonly eventName = 'SetAutoSnappingEvent'
  constructor(readonly isAuto: boolean) {}
}

export class SetPreciseVectorPathEvent {
  static readonly eventName = 'SetPreciseVectorPathEvent'
  constructor(readonly isPrecise: boolean) {}
}

export class SetDisplayVectorFillEvent {
  static readonly eventName = 'SetDisplayVectorFillEvent'
  constructor(readonly isDisplay: boolean) {}
}

export class SetOperationPromptEvent {
  static readonly eventName = 'SetOperationPromptEvent'
  constructor(readonly isPrompt: boolean) {}
}

export class SetAutoUpdateDeviceExtEvent {
  static readonly eventName = 'SetAutoUpdateDeviceExtEvent'
  constructor(readonly isAuto: boolean) {}
}

export class CheckAppVersionEvent {
  static readonly eventName = 'CheckAppVersionEvent'
  constructor(readonly isNeedShowDialog?: boolean) {}
}

export class OpenAppUpdateUrlEvent {
  static readonly eventName = 'OpenAppUpdateUrlEvent'
  constructor(readonly url?: string) {}
}

export class OpenPrivacyUrlEvent {
  static readonly eventName = 'OpenPrivacyUrlEvent'
}

export class OpenTermsUrlEvent {
  static readonly eventName = 'OpenTermsUrlEvent'
}

export class OpenSafetyUrlEvent {
  static readonly eventName = 'OpenSafetyUrlEvent'
}

export class OpenProjectUrlEvent {
  static readonly eventName = 'OpenProjectUrlEvent'
}

export class OpenHelpCenterUrlEvent {
  static readonly eventName = 'OpenHelpCenterUrlEvent'
}

export class OpenShopUrlEvent {
  static readonly eventName = 'OpenShopUrlEvent'
}

export class SetImageFitEvent {
  static readonly eventName = 'SetImageFitEvent'
  constructor(readonly imageFit: ImageFit) {}
}

export class SetIsPreciseDxfFileParseEvent {
  static readonly eventName = 'SetIsPreciseDxfFileParseEvent'
  constructor(readonly isParse: boolean) {}
}

export class SetDxfValueEvent {
  static readonly eventName = 'SetDxfValueEvent'
  constructor(readonly value: number) {}
}

export class SetDebugModeEvent {
  static readonly eventName = 'SetDebugModeEvent'
  constructor(readonly debugMode: Partial<DebugData>) {}
}

export class GetAllDebugData {
  static readonly eventName = 'GetAllDebugData'
}
