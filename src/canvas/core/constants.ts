export const CANVAS_EVENT = {
  BEFORE_HISTORY_CHANG: 'BEFORE_HISTORY_CHANG',
  HISTORY_CHANG: 'HISTORY_CHANG',
  SELECT_OBJECT: 'SELECT_OBJECT',
  SELECTED_TRANSFORM_COMMIT: 'SELECTED_TRANSFORM_COMMIT',
  SELECT_OBJECT_TRANSFORMERED: 'SELECT_OBJECT_TRANSFORMERED',
  ZOOMED: 'ZOOMED',
  UPDATE_BACKDROP_RESULT: 'UPDATE_BACKDROP_RESULT',
  DRAW_DISPLAY_DONE: 'DRAW_DISPLAY_DONE',
  UPDATE_IMAGE_PROCESS_VISIBLE: 'UPDATE_IMAGE_PROCESS_VISIBLE',
  UPDATE_IMAGE_TRACING_VISIBLE: 'UPDATE_IMAGE_TRACING_VISIBLE',
  NEW_DISPLAYS_ADDED: 'NEW_DISPLAYS_ADDED',
  DISPLAYS_REMOVED: 'DISPLAYS_REMOVED',
  DISPLAYS_HOVER_CHANGED: 'DISPLAYS_HOVER_CHANGED',
  THUMBNAIL_CHANGED: 'THUMBNAIL_CHANGED',
  SET_MIN_SCALED: 'SET_MIN_SCALED',
  TRANSFORMER_SIZE_CHANGED: 'TRANSFORMER_SIZE_CHANGED',
  PLUGIN_EVENT: 'PLUGIN_EVENT',
  GET_POSITION: 'GET_POSITION',
} as const

export const EDIT_MODE = {
  SELECT: 'SELECT',
  TEXT: 'TEXT',
  RECT: 'RECT',
  CIRCLE: 'CIRCLE',
  LINE: 'LINE',
  PEN: 'PEN',
  DRAG: 'DRAG',
  BITMAP_MASK: 'BITMAP_MASK',
} as const
export type EditMode = (typeof EDIT_MODE)[keyof typeof EDIT_MODE]

export const EDIT_MODE_CURSOR: Record<EditMode, string> = {
  SELECT: 'default',
  TEXT: 'default',
  RECT: 'crosshair',
  CIRCLE: 'crosshair',
  LINE: 'crosshair',
  PEN: 'pen',
  DRAG: 'grab',
  BITMAP_MASK: 'default',
}

export const SUB_EDIT_MODE = {
  VECTOR_EDITOR: 'VECTOR_EDITOR',
  TEXT_EDIT: 'TEXT_EDIT',
  COMPOUND_PATH_EDIT: 'COMPOUND_PATH_EDIT',
} as const
export type SubEditModeName = (typeof SUB_EDIT_MODE)[keyof typeof SUB_EDIT_MODE]

export const CONTAINER_TYPE = { VIEWPORT: 'viewport', TEMP_LAYER: 'tempLayer' } as const
export type ContainerType = (typeof CONTAINER_TYPE)[keyof typeof CONTAINER_TYPE]

export const TRANSFORMER_EVENT = {
  TRANSFORM_CHANGE: 'transformchange',
  TRANSFORM_COMMIT: 'transformcommit',
  SELECT: 'SELECT',
  /** The pointer has moved the selection; the event comes with it. */
  BODY_MOVED: 'bodymoved',
} as const

export const MODE_EVENT = { CHANGE: 'MODE_CHANGE', SELECT_ATTR_CHANGED: 'SELECT_ATTR_CHANGED' } as const

export const UNDO_HISTORY_EVENT = {
  CAN_DO_CHANGE: 'UNDO_HISTORY_CAN_DO_CHANGE',
  IMAGE_TRACING_LOADING: 'IMAGE_TRACING_LOADING',
} as const

/** The colours that a laser user knows, with the names their layers begin with. */
export const LAYER_COLOR_NAMES: Record<string, string> = {
  '#fe0002': '{Red}',
  '#ff7f56': '{Orange}',
  '#e1c000': '{Yellow}',
  '#00c715': '{Green}',
  '#00befe': '{Cyan}',
  '#2366ff': '{Blue}',
  '#a958ff': '{Purple}',
  '#000000': '{Black}',
}

export const CLICK_BLANK_CONFIG = { clearSelectedWhenClickBlank: true, clickBlankClearMaxMovement: 4 }

/** Milliseconds by which a double click on the selection waits; null handles it at once. */
export const doubleClickDelay: { value: number | null } = { value: null }

/** Names of the modifier flags of pointer events. */
export const MULTI_SELECT_KEY = {
  Shift: 'shiftKey',
  Control: 'ctrlKey',
  Alt: 'altKey',
  Win: 'metaKey',
  Command: 'metaKey',
} as const

export const CHANGE_LAYER_TYPE = { UP: 'UP', DOWN: 'DOWN', TOP: 'TOP', END: 'END' } as const
export type ChangeLayerType = keyof typeof CHANGE_LAYER_TYPE
