/*
 * Holds the event names in one table per view and finds the view from a name. The lookup takes the
 * position of the last table that has the name as a key and reads VIEW_EVENT_PREFIX at that
 * position. The prefixes and TABLES must therefore keep the same order, and a new view needs an
 * entry in both.
 */
import { nameTable } from './name-table'

/** Names that screens and extensions send to the application's main view, with the view that each belongs to. */
export const VIEW_EVENT_PREFIX = [
  'COMMON_VIEW',
  'HOME_VIEW',
  'PROJECT_VIEW',
  'EMBED_PAGE',
  'MAIN_PROCESS',
  'MESSAGE_VIEW',
] as const

/**
 * The type keeps every literal, so using a name that isn't listed fails to compile.
 */
export const commonEventNames = nameTable([
  'FirstMinimize',
  'SetLearning',
  'PrepareDeleteTab',
  'PrepareAddEmbedTab',
  'PrepareAddNewTab',
  'CloseTab',
  'GetTabInfo',
  'UpdateTabInfo',
  'MenuCloseTab',
  'DeleteTab',
  'ChangeTab',
  'ToggleSetting',
  'ToggleTaskList',
  'ToggleConfirmModal',
  'Login',
  'Logout',
  'StartToDeleteViews',
  'ToMessageCenter',
  'UpdateLangOptions',
  'GetFontList',
  'GetProcessTaskInfo',
  'FullProjectView',
  'CheckSoftwareUpdate',
  'ReloadProject',
  'showLearningGuide',
  'GetUserInfo',
  'GetProjectTabLength',
])

/**
 * Both names are in the project's table too, which comes later, so viewOfEvent answers
 * PROJECT_VIEW for them.
 */
export const homeEventNames = nameTable(['LoginResult', 'LogoutResult'])

/**
 * The two flame names have values that differ from their keys, which nameTable can't express.
 */
export const projectEventNames = {
  ...nameTable([
    'ShowTabContextMenu',
    'UpdateProjectRenameData',
    'ExitCanvasEditing',
    'UpdateProjectRenameVisible',
    'SaveConfirm',
    'LoginResult',
    'LogoutResult',
    'UpdateUsedDevice',
    'ReconnectDevice',
    'CancelProcess',
    'StartProcess',
    'PauseProcess',
    'StopProcess',
    'DeviceDisconnect',
    'DeviceMessage',
    'DeviceError',
    'CallProcessing',
    'AddNewViewProject',
    'UpdateCurrentInstanceId',
  ]),
  NoFlame: 'noFlame',
  TreatedFlame: 'treatedFlame',
  ...nameTable(['OssFileTips', 'SYNC_BACKUP_TAB_STATUS']),
}

export const embedPageEventNames = nameTable(['openUrl'])
export const messageEventNames = nameTable(['SendToMessageCenter'])

/**
 * ShowTabContextMenu is also a project name; this table comes later, so viewOfEvent gives
 * MAIN_PROCESS.
 */
export const mainProcessEventNames = nameTable([
  'ShowTabContextMenu',
  'AddNewView',
  'DeleteView',
  'ChangeView',
  'ToggleCommonView',
  'ToggleMessageView',
  'ViewResized',
  'CloseWindow',
  'MinimizeWindow',
  'MaximizeWindow',
  'GetProjectViewId',
  'QuitApp',
  'ReloadProjectView',
  'ShowAppContextMenu',
  'UpdateLanguage',
  'PREOJECT_RECOVER',
  'ENABLE_CUSTOM_HMR',
])

// A name may stand in several tables: the last one counts.
const TABLES = [
  commonEventNames,
  homeEventNames,
  projectEventNames,
  embedPageEventNames,
  mainProcessEventNames,
  messageEventNames,
]

/** The view that a name belongs to; empty for a name of no table. */
export const viewOfEvent = (name: string): string =>
  VIEW_EVENT_PREFIX[TABLES.findLastIndex((names) => Object.hasOwn(names, name))] ?? ''
