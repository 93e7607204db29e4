import { compareVersion } from '@/common/versions'

/** What the application must know of a model before it meets one of its machines; stands beside the connection card. */
export interface Traits {
  /** How the user sees where a job will lie: by the camera alone, a frame, or one that follows the selection. */
  readonly placing: 'camera' | 'frame' | 'live frame'
  /** Whether it counts as another machine with another laser head, with limits and materials of its own. */
  readonly headIsIdentity: boolean
  /** Last firmware that says nothing by itself; '' when all do. */
  readonly silentUntil: string
  /** What tells that it is still there. */
  readonly signOfLife: 'heartbeat' | 'ping'
  /** How a new machine is told the home network; an address takes a record. */
  readonly wifiSetup: 'text' | 'quoted text' | '/net/set_wifi' | '/net/setWifi'
  /** What is special when a new one is led onto the home network; false for a model that is not offered there. */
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
