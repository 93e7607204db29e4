/**
 * The vocabulary that the application, its device extensions, stored files and machines share. Compare by value: a
 * value may differ from its name, and old files hold it.
 */

/** A table whose members are their own values. */
const namesAsValues = <const T extends string>(...list: T[]) =>
  Object.fromEntries(list.map((name) => [name, name])) as { [K in T]: K }

export type ValueOf<T> = T[keyof T]

export const PROCESSING_MODE = namesAsValues(
  'LASER_PLANE',
  'LASER_CYLINDER',
  'FREE_PLANE',
  'PASS_THROUGH',
  'SUPER_LASER_PLANE',
  'KNIFE_CUT',
  'PRINTER_KNIFE_CUT',
  'LASER_CONVEYOR_FEEDER',
  'CURVE_PROCESS',
  'LASER_CYLINDER_CURVED_SURFACE',
  'LASER_EXTENDER',
  'FLOOR_PLANE',
  'PASSIVE_KNIFE_CUT',
  'ACTIVE_KNIFE_CUT',
  'PRESS_PRINT',
  'DISC_PRESS_CUT',
  'BRUSH_PAINTING',
  'INK_PRINT',
  'SCREEN_PRINT',
  'FREE_COMBINATION',
  'BATCH_PROCESS',
  'CONVEYOR_EXTENSION',
  'RELIEF_PROCESS',
  'KNIFE_COMBINE',
  'HONEYCOMB_PANEL',
  'BATCH_PROCESS_VARIABLES',
)
export type ProcessingMode = ValueOf<typeof PROCESSING_MODE>

export const PROCESSING_TYPE = namesAsValues(
  'VECTOR_CUTTING',
  'VECTOR_ENGRAVING',
  'FILL_VECTOR_ENGRAVING',
  'BITMAP_ENGRAVING',
  'KNIFE_CUTTING',
  'ACTIVE_KNIFE_CUT',
  'ACTIVE_PRESS',
  'ACTIVE_PRESS_FILL',
  'ACTIVE_DISC_PRESS',
  'BRUSH_PAINTING_LINE',
  'BRUSH_PAINTING_BLOCK',
  'INK_PRINT',
  'RELIEF',
  'INTAGLIO',
)

export const LASER_PROCESSING_TYPES: readonly string[] = [
  PROCESSING_TYPE.VECTOR_ENGRAVING,
  PROCESSING_TYPE.FILL_VECTOR_ENGRAVING,
  PROCESSING_TYPE.BITMAP_ENGRAVING,
  PROCESSING_TYPE.VECTOR_CUTTING,
  PROCESSING_TYPE.RELIEF,
]

/** The state of a machine as the application sees it. */
export const PROCESSING_EVENT = {
  ...namesAsValues(
    'IDLE',
    'FRAME_READY',
    'FRAME_WORKING',
    'BEFORE_START',
    'START_PROCESS',
    'PAUSE_PROCESS',
    'CANCEL_PROCESS',
    'FINISH_PROCESS',
  ),
  WORK: 'Work',
  SLEEP: 'SLEEP',
  DRAIN: 'drain',
  ERROR: 'error',
  ...namesAsValues('MODE_CHANGE', 'HEAT_STARTED', 'AUTOFOCUS', 'MEASURE', 'DISCONNECT', 'P_MEASURE'),
} as const
export type ProcessingEvent = ValueOf<typeof PROCESSING_EVENT>

/** Events by which an extension tells something to the application and its screens. */
export const SYSTEM_EVENT = namesAsValues(
  'CURVE_MEASURE',
  'CURVE_MEASURE_CANCEL',
  'SET_CURVE_PREVIEW_DISABLED',
  'CURVE_PREVIEW',
  'MARK_POSITION',
  'MARK_POSITION_DONE',
  'MARK_POSITION_CANCEL',
  'UPDATE_PROCESSING_AREA',
  'BATCH_UPDATE_PROCESSING_AREA',
  'UPDATE_DEVICE_INFO',
  'DEVICE_STATE_CHANGE',
  'UPDATE_CANVAS_BACK_DROP',
  'CLEAN_CANVAS_BACK_DROP',
  'DESTROY_CANVAS_PLUGIN',
  'UPDATE_CANVAS_LOCAL_BACK_DROP',
  'SET_HAS_CLOSE_IMG',
  'MOVE_CYLINDER',
  'UPDATE_POWER',
  'UPDATE_GMODE',
  'SET_KEEP_ALIVE_MESSAGE',
  'UPDATE_WALK_BORDER_PARAMS',
  'UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE',
  'UPDATE_AUTO_FOCUS_REMAIN_MODAL_VISIBLE',
  'UPDATE_PROCESSING_STATE',
  'DEVICE_SETTING_MODAL_VISIBLE',
  'UPDATE_PROCESSING_MODE_DATA',
  'UPDATE_WIFI_CONFIG_CONNECTED',
  'UPDATE_INIT_ORIGIN_STATUS',
  'UPDATE_GCODE_PERCENT',
  'UPDATE_STEP',
  'UPDATE_BACKGROUND_URL',
  'UPDATE_EXT_INFO',
  'UPDATE_DEVICE_MODE',
)

/** Events between an extension and the canvas. */
export const UI_EVENT = namesAsValues(
  'UPDATE_PROCESSING_AREA',
  'UPDATE_CANVAS_INIT_STATUS',
  'UPDATE_DISPLAYS_STATUS',
  'UPDATE_SELECTED_ATTR_STATUS',
  'UPDATE_CYLINDER_STATUS',
  'CLEAR_ALL_CYLINDER',
  'CANCEL_CURRENT_CYLINDER',
  'UPDATE_CURVE_PREVIEW_DISABLED',
  'SET_PARAMETERS',
)

export const CONNECT_TYPE = namesAsValues('ETH', 'WIFI', 'SERIAL', 'USB')
export type ConnectType = ValueOf<typeof CONNECT_TYPE>

export const PlatForm = namesAsValues('PC', 'Mobile', 'Pad')

export const MessageType = { text: 0, textWithArgs: 1, textWithEvent: 2 } as const

export const DEVICE_ERROR_TYPE = { fire: 'fire' } as const

export const PHOTO_TRANSFER_STATUS = {
  UPLOAD_CANCEL: 'upload-cancel',
  UPLOAD_ERROR: 'upload-error',
  UPLOAD_SUCCESS: 'upload-success',
  SCANED: 'scaned',
  NONE: '',
} as const

/** The order in which a picture's lines are burnt. */
export const SCAN_ORDER = {
  LEFT_TO_RIGHT: 'leftToRight',
  TOP_TO_BOTTOM: 'topToBottom',
  BOTTOM_TO_TOP: 'bottomToTop',
  GREEDY_TSP_BOTTOM_TO_TOP: 'greedyTspBottomToTop',
  GREEDY_TSP: 'greedyTsp',
} as const

export const SCAN_DIRECTION = { TOP_TO_BOTTOM: 'topToBottom', BOTTOM_TO_TOP: 'bottomToTop' } as const
export const FILL_PLANNING = { GROUP: 'group', SEPARATE: 'separate', SMART: 'smart', DEFAULT: 'default' } as const
export const PATH_PLANNING = { AUTO: 'auto', CUSTOM: 'custom', NO_SUPPORT: 'noSupport' } as const
export const PROCESS_PATH = { AUTO: 'auto', LAYER: 'layer' } as const

/** Set of parameters that applies to an element; a preset's id may stand here too and reads `customize`. */
export const PARAM_SOURCE = { CUSTOMIZE: 'customize', OFFICIAL: 'official' } as const

export const BITMAP_MODE = {
  Grayscale: 'grayscale',
  Bayer: 'Bayer',
  Stucki: 'Stucki',
  Atkinson: 'Atkinson',
  Jarvis: 'Jarvis',
  Sierra: 'Sierra',
  Floyd: 'Floyd',
} as const

export const BITMAP_MODE_OPTIONS: { label: string; value: string }[] = [
  { value: 'grayscale', label: 'device.common.grayscale' },
  { value: 'Jarvis', label: 'device.common.jarvis' },
  { value: 'Bayer', label: 'device.common.bayer' },
  { value: 'Floyd', label: 'device.common.floyd' },
  { value: 'Stucki', label: 'device.common.stucki' },
  { value: 'Atkinson', label: 'device.common.atkinson' },
  { value: 'Sierra', label: 'device.common.sierra' },
]

export const BITMAP_ENGRAVE_MODE = { NORMAL: 'normal', DOT: 'dot' } as const
export const BITMAP_SCAN_MODE = { Z_MODE: 'zMode', ONEWAY: 'oneWay' } as const

export const BREAK_POINT_MODE = { COUNT: 'count', DISTANCE: 'distance' } as const
export const TAB_TYPE = { NONE: 'None', TAB_DIST: 'TabDist', TAB_NUM: 'TabNum' } as const
export const ROTATE_MODE = { ROLLER: 'roller', CATCH: 'catch' } as const
export const BATCH_FILL_STEP = { BEFORE: -1, START: 0, PHOTOGRAPH: 1, FILL: 2, FINISH: 3 } as const
export const IMAGE_TYPE = namesAsValues('BITMAP', 'VECTOR')
export const PREVIEW_FILTER_KIND = namesAsValues('BITMAP', 'VECTOR_FILL', 'VECTOR')

/** Ways to frame a job on the material. */
export const WalkBorder = { OUTLINE: 'outline', RECT: 'rect', SCAN: 'scan' } as const
export const DIRECTION = { LEFT: 'left', RIGHT: 'right', TOP: 'top', BOTTOM: 'bottom', CENTER: 'center' } as const

export const PROCESS_START_POINT = { ABSOLUTE: 'absolute', RELATIVE: 'relative' } as const

export const PROCESS_MESSAGE_KEYS = {
  catch_data_empty: 'device.process.catch_data_empty',
  no_elements: 'device.process.no_elements',
  no_vector_elements: 'device.process.no_vector_elements',
  element_out_zoom: 'device.process.element_out_zoom',
  device_is_working: 'device.process.device_is_working',
  request_status_fail: 'device.process.request_status_fail',
  device_is_offline: 'device.process.device_is_offline',
  thickness_is_empty: 'device.process.thickness_is_empty',
} as const

export const FILE_DIALOG_RESULT = namesAsValues('CANCEL')

/** Path of the laser safety training on the maker's documentation host. */
export const SAFETY_USE_NORM = '/doc/lso-training'

/** The type of every canvas plugin that a device extension installs; all go when another machine takes over. */
export const DEVICE_CANVAS_PLUGIN_TYPE = 'device-canvas-plugin'

export const BACKGROUND_CONTEXT = { SHOW: 0, HIDE: 1 } as const
export const MISSING_FONT_ACTION = { REPLACE_FONT: 'replace-font', TO_PATHS: 'to-paths' } as const
export const EDITOR_MARK_POSITION_STATUS = 'EDITOR_MARK_POSITION_STATUS'
export const CameraCalibrationStep = { step1: 1, step2: 2, step3: 3, step4: 4 } as const
