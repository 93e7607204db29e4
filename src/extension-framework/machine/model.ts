import type { Component } from 'vue'
import type { CanvasMark } from '@/common/canvas-marks'
import type { ConnectType, ProcessingEvent } from '@/common/enums'
import type { Point, Rect } from '@/geometry'
import type { AccessoryInfo } from '../accessories/records'
import type { Accessories } from '../accessories/reports'
import type { BedCamera } from '../cameras/bed-photo'
import type { MarkBurner } from '../cameras/phone-calibration'
import type { Check } from '../checks/checks'
import type { FirmwareCalls, FirmwareDownload, FirmwareRules, FirmwareVersion } from '../firmware/rules'
import type { Side } from '../job/areas'
import type { FrameSettings } from '../job/elements'
import type { JobRules, Job, Page, Program, Purpose, Run } from '../job/job'
import type { ExportPage, SettingEntry } from '../screens/device/entries'
import type { MarkingRules } from '../marking/marks'
import type { JobPage as JobPageState } from '../screens/job/job'
import type { JobStep } from '../screens/job/steps'
import type { FieldsMap } from '../screens/parameters/field-groups'
import type { SavedPages } from '../job/grouping'
import type { ElementValues, PageForm } from '../job/values'
import type { SurfaceGauge } from '../surface/surface-model'
import type { App } from './app'
import type { Answer, Link, Transfer } from './link'
import type { Machine } from './machine'
import type { Traits } from './traits'

/** A part of the bed, in millimetres. */
export interface Area {
  readonly width: number
  readonly height: number
  /** Start of the area, when it is a part of the bed; the size includes what lies before. */
  readonly startX?: number
  readonly startY?: number
  /** End of the area, if not given by the size. */
  readonly endX?: number
  readonly endY?: number
  /** Designs may run past them: around a cylinder, along material that moves. */
  readonly endlessSides?: readonly Side[]
  readonly baseHeight?: number
  /** "width": the canvas shows its whole width, not all of its length. */
  readonly scaleMode?: string
  /** The canvas has a strong line every so many millimetres. */
  readonly gridOption?: { readonly cellSize2: number }
  readonly cornerRadius?: number
  /** Angle (°), offset and size of a camera's picture under the canvas. */
  readonly angle?: number
  readonly offsetX?: number
  readonly offsetY?: number
  readonly bgMaskSize?: { readonly width?: number; readonly height?: number }
  /** The tool works on the piece that lies there already: designs move along with the offset, as the picture does. */
  readonly movesDesigns?: boolean
}

/** State of a machine. Drivers say it in these words alone. */
export type Status = ProcessingEvent

/** Facts about a machine, told by itself or remembered. Each family adds its own fields. */
export interface MachineInfo extends AccessoryInfo {
  readonly snCode: string
  readonly name: string
  /** The version of its firmware; of its main board, when there are several. */
  readonly version: string
  /** The versions of all its packages, its accessories' among them, where it tells them one by one. */
  readonly packages?: readonly FirmwareVersion[]
  /** Power of the laser (W); a list for heads with two light sources, 0 for a head that is not recognised. */
  readonly power: number | readonly number[]
  readonly status: Status
  /** The id of the job that it holds, where machines tell it. */
  readonly taskId?: string
  /** Whether it does not recognise its head: the power is then that of the last one. */
  readonly isHeadUnknown?: boolean
  /** Whether the head drives back to its origin. */
  readonly backToOrigin?: boolean
  /** The user is told how to end the frame that runs. */
  readonly hasFrameTip?: boolean
  /** Someone has opened its lid, and the frame waits for him. */
  readonly isFrameResting?: boolean
  /** The settings of frames, as the user has made them. */
  readonly frame?: Partial<FrameSettings>
  /** Address or port at which it was reached last, and the way there. */
  readonly connectIdentity?: string
  readonly type?: ConnectType
  readonly ip?: string
  /** Its head was not brought back to its reference position: the user is asked for it, and told why. */
  readonly lostHome?: { readonly reason: string; readonly isReturning?: boolean }
  /** The user wants to calibrate its new head: the model's own screen for it is open. */
  readonly isCalibrating?: boolean
  /** False when the user has let go of it: nothing then tries to connect it again. */
  readonly shouldTryConnect?: boolean
  /** Time when the user last put off newer firmware (ms since 1970). */
  readonly confirmFirmwareRemindLaterTime?: number
}

/** An alarm of a machine. */
export interface Alarm {
  readonly code: string
  /** The key of the machine's report, where several have one code. */
  readonly key?: string
  /** Text key; its title and content lie below it. */
  readonly msg: string
  readonly type?: string
  readonly img?: string
  readonly canBeIgnored?: boolean
  readonly canBeClosed?: boolean
  readonly confirmLabelKey?: string
  readonly cancelLabelKey?: string
  readonly faqLabelKey?: string
  /** One of the model's pages, where there is a better one than the common one; the empty text for none. */
  readonly helpPage?: string
  confirmAction?(machine: Machine): void
  /** False for what happens all the time. */
  readonly isCounted?: boolean
  /** The fault is only noted. */
  isNeedless?(info: MachineInfo): boolean
}

export interface ModeOption {
  readonly value: string
  readonly label: string
  readonly icon?: string
  /** Whether a machine has it: only some of the model do. */
  isFor?(info: MachineInfo): boolean
  /** It is named, but can't be chosen yet. A page that is in it keeps showing it. */
  readonly isUnavailable?: boolean
  /** The model can't work in it yet. */
  readonly lacksJobs?: boolean
}

export interface TypeOption {
  readonly value: string
  readonly label: string
  readonly color: number | string
  readonly fillColor?: number | string
  readonly isFill?: boolean
  readonly imageType: string
  readonly modes: readonly string[]
  /** Heads, by their watts, that are not offered this type. */
  readonly ignorePower?: readonly number[]
  /** Fields that decide which others there are. */
  readonly decidedBy?: readonly string[]
  /** Parameters that tell most about it. */
  readonly keyParameter?: readonly string[]
  /** Plans of materials that it takes, the one to begin with first. */
  readonly planType?: readonly string[]
  /** Which of a material's plans are for an element with these values. */
  filterPlanType?(plans: readonly ElementValues[], element: ElementValues): readonly ElementValues[]
  /** Heads that do it, where a machine has several. */
  readonly processHead?: readonly string[]
}

export interface SpeedLimit {
  readonly type: string
  /** Watts of the heads for which it holds; without them it holds for all others. */
  readonly power?: readonly number[]
  readonly min: number
  readonly max: number
  /** It holds for one rotary attachment only, whose name is the key. */
  readonly [attachment: string]: unknown
}

/** Places of screens that only some models have, and of parts in common screens that a model may fill. */
export type ScreenName =
  // Pages
  | 'ExtenderWizard'
  | 'InkPrintHeadTest'
  | 'LightCalibration'
  | 'PhoneBrushManager'
  | 'PhoneCalibrate'
  // Over whatever is shown
  | 'PhoneModal'
  | 'RedBlueCalibration'
  // The forms of pages and elements
  | 'ProcessingDataForm'
  | 'ProcessingModeForm'
  // The settings of frames: on pads, on phones in the editor, and in the preview
  | 'WalkBorderSettings'
  | 'PhoneWalkBorderSettings'
  | 'PreviewSettingPop'
  // The page of a job
  | 'BackOrigin'
  | 'CheckButton'
  | 'CheckPanel'
  | 'PhonePreviewContent'
  | 'PhonePreviewFooter'
  | 'PhonePreviewHeader'
  | 'PhoneWalkBorderSettingBottomBtns'
  | 'PreviewExtra'
  | 'PreviewHeaderNotice'
  | 'PreviewHeaderRightItem'
  | 'PreviewLeftSider'
  | 'StartButton'
  | 'WalkBorderButton'

/** The model's own screens and parts of screens. */
export type Screens = Readonly<Partial<Record<ScreenName, Component>>>

/**
 * Requests to a connected machine, in the language of its family. Those that only some models know are optional.
 */
export interface Driver {
  /** Takes every line that the machine sends. */
  read(line: string): void
  /** Asks what it does. It counts as connected only when this is known. */
  readState?(): Promise<unknown>
  /** Sends the programs of a run, and ends when the machine has them and waits for its button. */
  send(job: Job, run: Run, transfer: Transfer): Promise<unknown>
  /** Ends whatever waits or runs: a job or a frame. */
  stop(): Promise<unknown>
  /** Functions that end what a page has left it with, by the names under which that was noted. */
  readonly errandEnds?: Readonly<Record<string, (details: unknown) => Promise<unknown>>>
  /** Traces the program, or takes it in the place of the one that is traced. */
  frame?(program: Program, job: Job): Promise<unknown>
  pause?(): Promise<unknown>
  /** Seconds that the running job has taken; the job's clock goes by them after a restart. */
  secondsUsed?(): Promise<number>
  /** Whether nothing runs, where the machine's own words may come late or never. */
  isIdle?(): Promise<boolean>
  /** Keeps the job that it got last under a name, to be done again from its own screen. */
  keepJob?(name: string): Promise<unknown>
  rename?(name: string): Promise<unknown>
  /** Changes settings that it keeps, by its own names for them; the key tells what is changed. */
  configure?(values: object, key: string): Promise<unknown>
  /** Asks how its flame alarm is set. Answers the fields of its info that tell it. */
  readFlameAlarm?(): Promise<Partial<MachineInfo>>
  /** Measures what lies at a point of the page, or below the head, and sets the page's focal length by it. */
  focus?(point?: Point): Promise<unknown>
  /**
   * The user brings the head to places on the bed, and presses its button at each. Ends with the signal, or when the
   * machine turns to something else.
   */
  markPoints?(onPoint: (point: Point) => void, signal: AbortSignal): Promise<unknown>
  readonly markBurner?: MarkBurner
  /** Brings the head back to its reference position. */
  findHome?(): Promise<unknown>
  /** Lets go of the head, so that the user can move it by hand. */
  freeHead?(): Promise<unknown>
  /** Whether the head is on its way somewhere. */
  isHeadMoving?(): Promise<boolean>
  /** Takes hold of the head again that was free to be moved by hand. */
  holdHead?(): Promise<unknown>
  /**
   * Its own network and the one that it joins, with all letters kept: names and passwords are base64. Older firmware
   * answers "invalid request".
   */
  readonly networks?: Readonly<Record<'read' | 'write', (request: { params: object }) => Promise<Answer>>>
  /** Names of the wireless networks that it sees. */
  listNetworks?(): Promise<string[]>
  /** The accessories that are linked to it by radio. */
  readonly accessories?: Accessories
  /** The firmware that it has, as a text or by packages; absent where the machine itself says when it is done. */
  readVersion?(): Promise<string | readonly FirmwareVersion[] | undefined>
  readonly firmware?: FirmwareCalls
  /** Takes a package in a way of its own, and answers false when it refuses it. */
  install?(download: FirmwareDownload, transfer: Transfer): Promise<unknown>
  /** The log that it keeps. */
  readLog?(): Promise<ArrayBuffer | string>
  /** Clears away what an update that failed has left on the machine. */
  forgetUpdate?(): Promise<unknown>
}

/** Reactions of a model to events, besides the common ones. */
export interface Reactions<M> {
  /** The machine has a driver, and its state is known. */
  connected?(machine: M): unknown
  lost?(machine: M): unknown
  /** The user has turned to it. */
  chosen?(machine: M): unknown
  /** Another page or mode, or another value of the mode's form. */
  pageChanged?(machine: M, page: Page, before?: Page): unknown
  /** There is a new photo of its bed, where something else may lie now. */
  photographed?(machine: M): unknown
  /** Other elements are selected, which some machines show on the material. */
  selected?(machine: M, ids: readonly string[]): unknown
  /** The open page, of which nothing is selected, has lost elements, was brought to another step, or is another one. */
  redrawn?(machine: M): unknown
}

/** Actions that have checks in every model: burning, framing and exporting, sending, going on, changing a setting. */
export type Verb = Purpose | 'send' | 'resume' | 'change'

/** All that is particular to a model. */
export interface Model<Info extends MachineInfo = MachineInfo, D extends Driver = Driver> {
  readonly id: string
  /** The name under which it is sold, where that is not its id. */
  readonly name?: string
  /** The package's version. */
  readonly version: string
  readonly traits: Traits
  /** Holds until the machine has spoken. */
  readonly info: Info

  /** Names in the maker's cloud: of the product, the package and the firmware. */
  readonly productID?: string
  readonly extContentId?: string
  /** The firmware's id in the cloud; without it newer firmware is never looked for. */
  readonly firmwareContentId?: string
  readonly firmware?: FirmwareRules
  /** Pages about the model on the maker's site: whole paths, or names below the model's own place there. */
  readonly helpPages?: Readonly<Record<string, string>>
  /** The machine by itself, as it waits for its button, and as it frames; and others of the model's own. */
  readonly pictures?: Readonly<Record<string, string | undefined>>
  /** Texts of its own, by language. */
  readonly texts?: Readonly<Record<string, object>>

  readonly modes: readonly ModeOption[]
  /** Modes in which the user may plan the order of paths. */
  readonly plannedModes?: readonly string[]
  readonly types: readonly TypeOption[]
  /** Default values of each mode's form, and of an element in each processing type. */
  readonly forms: Readonly<Record<string, PageForm>>
  readonly elements: Readonly<Record<string, ElementValues>>
  /** The values that the fitted head wants otherwise. */
  ownValues?(info: Info): ElementValues
  /** The fields of these forms with their ranges, where a plain laser's are not enough. What does more is a screen. */
  pageFields?(form: PageForm, info: Info): FieldsMap
  elementFields?(mode: string): FieldsMap
  /** Tips for the user by mode; of several the first that is of use. */
  readonly modeTips?: Readonly<Record<string, ModeTip<Machine<Info, D>> | readonly ModeTip<Machine<Info, D>>[]>>
  /** Other names for plans of materials, by which several light sources are told apart. */
  readonly planNames?: Readonly<Record<string, string>>
  /** The speeds that it can drive, by mode. Lines on a rotary attachment have limits of their own: `speedScopeOf`. */
  readonly speeds: Readonly<Record<string, readonly SpeedLimit[]>>
  /** Power and speed with which a frame is traced, within their limits. */
  framing?(info: Info): FrameLimits
  /** The user can fit another head; this one is taken for granted until the machine has spoken. */
  readonly defaultPower?: number | readonly number[]
  /** Whether it also works with tools that are no laser: its power is then 0. */
  readonly worksWithoutLaser?: boolean
  /** Millimetres that fit under the head; a page may leave less. */
  readonly maxThickness?: number | ((form: PageForm) => number)
  /** The phone's camera, which takes the picture under the design where the machine has none of its own. */
  readonly phoneCamera?: PhoneCamera
  /** Its picture of the bed lies under the design. */
  readonly camera?: BedCamera<Machine<Info, D>>
  /**
   * Has the machine measure flat material before a test card is burnt on it. Answers what the page's form takes over;
   * nothing when that failed. The user is told how it went.
   */
  measureForCard?(machine: Machine<Info, D>, place: Rect): Promise<PageForm | undefined>
  /** One design is put onto many like pieces, which its cameras find. */
  readonly batchFill?: {
    readonly modes: readonly string[]
    /** Takes the machine, and whether anything is selected; it closes when all is done. */
    readonly panel: Component
  }
  /** It measures what is not flat, so that the beam can follow it. */
  readonly surface?: SurfaceGauge<Machine<Info, D>>
  /** The user marks shapes on the material, which then lie under the design. */
  readonly marking?: MarkingRules<Machine<Info, D>>
  readonly testCard?: TestCardRules
  /** A lost machine has lost its job. */
  readonly losesJob?: boolean
  readonly screens?: Screens
  /**
   * What the user sees and changes on the machine besides the common settings, in sections; the one named "base" joins
   * the common ones. Called once for each opened page, inside a component; what it answers is read with every change.
   */
  settings?(machine: Machine<Info, D>, exportPage: ExportPage): () => readonly SettingEntry[]
  /** Its laser, or what is in the place of one, as users know it; its watts without this. */
  headText?(info: Info): string
  /** Whether its light is on, or traces a frame, where its status doesn't say so. */
  isLit?(info: Info): boolean
  readonly jobScreen?: JobScreenOptions<Info>

  /** The checks before anything is framed or burnt; a user who is refused sets up the page. */
  readonly entry?: readonly Check<Machine<Info, D>>[]
  readonly checks: Readonly<Record<Verb, readonly Check<Machine<Info, D>>[]>>
  readonly job: JobRules<Info>
  readonly on?: Reactions<Machine<Info, D>>

  /** Kinds of elements that its jobs lack, and whether they lack what lies outside the bed, which is usual. */
  drawing?(mode: string): { readonly excludeOutSide?: boolean; readonly excludeTypes?: readonly string[] }
  /** Turns a program of other software, by its path, into one for this machine; answers the name of its file. */
  importProgram?(app: App, path: string): Promise<string>
  /** Brings data of older projects into today's form, and of those from elsewhere into what there is here. */
  readProject?<Pages extends SavedPages>(pages: Pages, app: App): Promise<Pages>

  /** All of the bed. */
  readonly bed: Area
  /** Part of the bed that a page can use. */
  area(info: Info, page: Page): Area
  /** What the canvas shows for a page besides the design: an axis, parts that can't be reached. */
  marks?(info: Info, page: Page): readonly CanvasMark[]
  /** Asks who is there. By serial number and head the application then finds the machine, or makes a new one. */
  identify(link: Link): Promise<Partial<Info>>
  connect(machine: Machine<Info, D>, link: Link): D
}

/** Rules for burning a test card. */
export interface TestCardRules {
  /** The side, in millimetres, of the square in whose middle the machine shows the card first. */
  readonly frame?: number
  /** Whether the material is measured before it is framed: its height decides where the frame falls. */
  readonly measuresToFrame?: boolean
  /** Highest speed of its texts (mm/s), which are faint when they are burnt faster. */
  readonly textSpeed?: number
  /** Text key of what the user has to know. */
  readonly note?: string
}

export interface PhoneCamera {
  /** Modes in which the bed looks as the phone knows it. */
  readonly modes: readonly string[]
  /** A page of the help: how a good photo is taken. */
  readonly help: string
  /** The tip in place of the common ones. */
  readonly tip?: string
  /** The user marks stickers on the bed, by which the phone lays a photo straight; the help tells how to make some. */
  readonly stickers?: { readonly help: string }
  /** The way from the head to the material: a calibrated camera looks from where the head then is. */
  distance?(form: PageForm): number | null | undefined
  /** Places of the bed's own marks in a photo until the camera is calibrated: "x,y;x,y;x,y;x,y" (pixels). */
  readonly corners?: string
}

/** Message keys; the link is a page of the help, or what it does. */
export interface ModeTip<M> {
  readonly text: string
  readonly linkText?: string
  readonly link?: string | ((machine: M) => void)
  /** Whether it is of use: some are only where elements are processed in certain types. */
  isFor?(types: readonly string[]): boolean
}

interface Limits {
  readonly min: number
  readonly max: number
  readonly default: number
}
export interface FrameLimits {
  readonly power: Limits
  readonly speed: Limits
}

/** Differences of a model on the pages of a job. Texts are message keys. */
export interface JobScreenOptions<Info> {
  /** A message above the preview. */
  notice?(info: Info): string | undefined
  /** The warning while it works. */
  warning?(info: Info): string | undefined
  /** The temperature of a laser that gets hot at work, in degrees Celsius. */
  temperature?(info: Info): number | undefined
  /** How the job is started at a machine that has no plain button. */
  startTip?(mode: string, run?: Run): string | undefined
  /** Whether the head was moved since a job was sent: one that waits for the button would now lie elsewhere. */
  isMisplaced?(info: Info): boolean
  /** Tip for going on after a rest, where that isn't at a plain button either. */
  readonly resumeTip?: string
  /** Why a run rests when the user hasn't asked for it, and what is to be done. */
  restReason?(info: Info, run?: Run): string | undefined
  /** Steps for the user when a run is over, and before the next one if there is any. */
  finishedTips?(run: Run, hasNext: boolean): readonly string[]
  /** Whether the machine can keep jobs of this mode. */
  keeps?(mode: string): boolean
  /** Whether a job can't be burnt again as it lies: its material moves through the machine. */
  burnsOnce?(mode: string): boolean
  /** The head drives to its origin before it frames: the user can't stop it there, and goes on by hand. */
  framesByHand?(info: Info, page: Page): boolean
  /** A job can be sent while the machine frames. */
  readonly sendsWhileFraming?: boolean
  /** Its own steps on pads, with what it puts into their places. */
  steps?(page: JobPageState): readonly JobStep[]
}
