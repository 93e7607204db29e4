import type { DiscoveredDevice } from './types'

/** What the connect screens send to their view models; each class names itself, as builds shorten class names. */

// Machines in the phone's own network

interface ConnectOptions {
  /** Whether the machine that was current before is let go. */
  readonly closesLast?: boolean
  /** Whether the user is asked before another model than the current one is connected: always, until he has agreed. */
  readonly asksFirst?: boolean
}

export class FindDeviceByWifiEvent {
  static readonly eventName = 'FindDeviceByWifiEvent'
}
export class StopFindDeviceByWifiEvent {
  static readonly eventName = 'StopFindDeviceByWifiEvent'
}
export class ConnectWifiDeviceEvent {
  static readonly eventName = 'ConnectWifiDeviceEvent'
  constructor(
    readonly device: DiscoveredDevice,
    readonly options: Pick<ConnectOptions, 'closesLast'> = {},
  ) {}
}
export class ReconnectWifiDeviceEvent {
  static readonly eventName = 'ReconnectWifiDeviceEvent'
}
export class OpenWifiPageEvent {
  static readonly eventName = 'OpenWifiPageEvent'
}
export class OpenSystemPermissionPageEvent {
  static readonly eventName = 'OpenSystemPermissionPageEvent'
}
export class CheckIsWifiOpenEvent {
  static readonly eventName = 'CheckIsWifiOpenEvent'
}

// A machine at an address

export class ConnectByIpEvent {
  static readonly eventName = 'ConnectByIpEvent'
  constructor(
    readonly ip: string,
    readonly options: ConnectOptions = {},
  ) {}
}
export class CancelConnectByIpEvent {
  static readonly eventName = 'CancelConnectByIpEvent'
}
export class ReconnectByIpEvent {
  static readonly eventName = 'ReconnectByIpEvent'
}

// A machine's own network that the user has joined

export class CheckJoinedHotspotPermissionEvent {
  static readonly eventName = 'CheckJoinedHotspotPermissionEvent'
}
export class GetJoinedHotspotNameEvent {
  static readonly eventName = 'GetJoinedHotspotNameEvent'
}
export class ConnectJoinedHotspotEvent {
  static readonly eventName = 'ConnectJoinedHotspotEvent'
}
export class GoToConnectHotspotEvent {
  static readonly eventName = 'GoToConnectHotspotEvent'
}
export class OpenHotspotMoreInfoEvent {
  static readonly eventName = 'OpenHotspotMoreInfoEvent'
}
export class JoinedHotspotConnectedEvent {
  static readonly eventName = 'JoinedHotspotConnectedEvent'
}

// Machines' networks that the application joins

export interface HotspotInfo {
  /** The word for the model; none for networks that cannot be connected. */
  name?: string
  ssid: string
  hasPassword: boolean
  level: number
  /** Empty when no model goes by that word. */
  extId: string
}

export class GetHotspotNameEvent {
  static readonly eventName = 'GetHotspotNameEvent'
}
export class GetHotspotNameByConfigNetEvent {
  static readonly eventName = 'GetHotspotNameByConfigNetEvent'
}
export class GetHotspotListEvent {
  static readonly eventName = 'GetHotspotListEvent'
}
export class SelectHotspotEvent {
  static readonly eventName = 'SelectHotspotEvent'
  constructor(readonly hotspotInfo: HotspotInfo) {}
}
export class CheckHotspotPermissionEvent {
  static readonly eventName = 'CheckHotspotPermissionEvent'
}
export class ConnectDeviceSuccessEvent {
  static readonly eventName = 'ConnectDeviceSuccessEvent'
}
export class ConnectHotspotEvent {
  static readonly eventName = 'ConnectHotspotEvent'
  constructor(
    readonly ssid: string,
    readonly password: string,
  ) {}
}
export class ReconnectHotspotEvent {
  static readonly eventName = 'ReconnectHotspotEvent'
}
export class CancelConnectHotspotEvent {
  static readonly eventName = 'CancelConnectHotspotEvent'
}
