import { compareVersion } from '@/common/versions'

/** Properties of a model that the application needs before it meets a machine. They stand by its connection card. */
export interface Traits {
  /** Way of showing where a job will lie: by the camera alone, a frame, or one that follows the selection. */
  readonly placing: 'camera' | 'frame' | 'live frame'
  /** Whether it counts as another machine with another laser head, with limits and materials of its own. */
  readonly headIsIdentity: boolean
  /** Last firmware that says nothing by itself; '' when all do. */
  readonly silentUntil: string
  /** Sign by which the application knows that it is still there. */
  readonly signOfLife: 'heartbeat' | 'ping'
  /** Form in which a new machine is told the home network; an address takes a record. */
  readonly wifiSetup: 'text' | 'quoted text' | '/net/set_wifi' | '/net/setWifi'
  /** Peculiarities of leading a new one onto the home network; false for a model that is not offered there. */
  readonly newcomer?: false | Newcomer
}

export interface Newcomer {
  /** Its touchscreen tells that its own network is open, not its light. */
  readonly hasScreen?: boolean
  /** Whether it opens its network only without a cable. */
  readonly isUnplugged?: boolean
  /** Its own network has one until the user changes it. */
  readonly hasFactoryPassword?: boolean
  /** Another form of the name of its own network, as the card's `deviceWifi`. */
  readonly otherWifi?: string
}

/** Whether firmware tells over the network what the machine does. */
export const speaks = ({ silentUntil }: Traits, version: string | undefined): boolean =>
  !version || !silentUntil || compareVersion(version, silentUntil) > 0
