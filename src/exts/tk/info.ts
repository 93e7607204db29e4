import { PROCESS_START_POINT } from '@lathmere/common'
import {
  LOCATE_MODE,
  MACHINE_INFO,
  type Driver,
  type Machine,
  type MachineInfo,
  type Page,
  type PageForm,
} from '@lathmere/framework'
import { RED_DOT_HEAD, type Point } from './process-settings'

/** Facts about an open-frame engraver. */
export interface TkInfo extends MachineInfo {
  /** Way in which the start of a job is found on the material, a `LOCATE_MODE`. */
  readonly gMode: number
  /** The way from the cross to where the beam falls, in millimetres. */
  readonly redCrossOffsetX: number
  readonly redCrossOffsetY: number
  readonly flameAlarmSensitivity?: number
  readonly moveStop?: number
  readonly limitSwitch?: number
  /** The light spot as the user has left it, with its power in percent. */
  readonly isLowLight: boolean
  readonly lightPower?: number
  /** Tenths of a percent that the machine was told; 0 is off. */
  readonly light: number
  /** Number of the point of the job's box that the head stands on: nine of them, by rows from the top left. */
  readonly startPointId: number
  /** Up to the frame's end. The machine tells it by the same words as a job, and ends it by another command. */
  readonly isFraming: boolean
  /** Whether the safety key is inserted, in machines that need one. */
  readonly isUsbKeyLock?: boolean
  /** Origins of the printing screens (mm), by machine, head, positioning and screen. */
  readonly ORIGIN_CALIBRATION_DATA?: Readonly<Record<string, Point>>
}

export interface MoveRequest {
  direction: string
  /** Millimetres. */
  distance?: number
  /** The speed in mm/s. */
  moveSpeed?: number
  /** The job for which the head moves; without one it is the open page. */
  page?: Page
  signal?: AbortSignal
}

export interface TkDriver extends Driver {
  isIdle(): Promise<boolean>
  /** Jobs that come over the network are kept on a card. */
  hasCard(): Promise<boolean>
  /** Moves the head, and ends when the machine says that it has arrived. */
  move(request: MoveRequest): Promise<void>
  setLight(isOn: boolean, percent?: number): Promise<void>
  locateBy(gMode: number): Promise<void>
  /** Reads how the start of a job is found now. Answers whether somebody else has turned to the other light. */
  readPointer(): Promise<boolean>
  /** A setting by its command: over the network the value follows at once, on the cable after a blank. */
  set(command: string, value: string): Promise<unknown>
}
export type Tk = Machine<TkInfo, TkDriver>

export const TK_INFO: TkInfo = {
  ...MACHINE_INFO,
  gMode: LOCATE_MODE.RED_CROSS,
  redCrossOffsetX: 0,
  redCrossOffsetY: 0,
  isLowLight: false,
  light: 0,
  startPointId: 0,
  isFraming: false,
}

/** Whether the head finds the start with a dot of its own, and needs no other light. */
export const hasRedDot = ({ power }: Pick<TkInfo, 'power'>): boolean => Number(power) === RED_DOT_HEAD

/** The end of the work areas' keys: the way of positioning and the head's power. */
export const areaKey = ({ gMode, ...info }: Pick<TkInfo, 'gMode' | 'power'>): string =>
  `${hasRedDot(info) ? LOCATE_MODE.RED_DOT : gMode}${info.power}`

/** The later machines can start at their origin, and watch for flames. */
export const isNewer = ({ model }: Tk): boolean => 'processStartPoint' in model.forms.LASER_PLANE

/** The job starts at the machine's origin, not where the head stands. */
export const isFromOrigin = ({ processStartPoint }: PageForm): boolean =>
  processStartPoint === PROCESS_START_POINT.ABSOLUTE

/** The open page. */
export function pageOf({ app }: Tk): Page {
  return app.editor.page
}
