/*
 * Chooses the hint that belongs to a form field's current value, and returns message keys, not
 * translated texts. The mode field is looked up by model and mode in a table, apart from one case
 * whose link runs code. The material field is checked against the application's material list.
 * Other fields, and values without a match, get undefined.
 */
import { VR3Series } from '@/common/models'
import { kitServices } from '../../base'
import type { PanelExt } from '../types'
import { linkAddress } from '../widgets/help'

export interface FieldTip {
  text: string
  linkText?: string
  /** A web address, or what the link does. */
  link?: string | (() => void)
}

/**
 * A page left out still leaves the row valid; a link text left out falls back to the general one
 * in `modeTip`.
 */
type ModeTip = [models: readonly string[], mode: string, text: string, page?: string, linkText?: string]

const MODE_TIPS: ModeTip[] = [
  [['HW2', 'HW3'], 'LASER_CYLINDER', 'device.hw2.cylinder_alive_tip', '/doc/hw2/rotary-attachment-tips'],
  [['HW2', 'HW3'], 'FREE_PLANE', 'device.hw2.remove_slat_tip'],
  [['HW3'], 'HONEYCOMB_PANEL', 'device.hw3.honeycomb_panel_tip'],
  [['NL1'], 'LASER_CYLINDER', 'device.nl1.cylinder_alive_tip', '/doc/nl1/rotary-attachment-tips'],
  [VR3Series, 'LASER_CYLINDER', 'device.qx402.laser_cylinder_tip', '/VR3/support/rotary-attachment'],
  [VR3Series, 'CONVEYOR_EXTENSION', 'device.qx402.conveyor_extension_tip', '/VR3/support/user-conveyor-large'],
  [VR3Series, 'RELIEF_PROCESS', 'device.qx402.relief_tip', '/VR3/support/relief', 'device.qx402.relief_tip_link'],
  [['VR1'], 'LASER_CYLINDER', 'device.vr1.cylinder_connected_placed_tip', '/doc/vr1/rotary-attachment-tips'],
  [['QX405'], 'LASER_CYLINDER', 'device.vr1.cylinder_connected_placed_tip', '/VR2/support/rotary-attachment'],
  [['TK1'], 'LASER_CYLINDER', 'device.tk1.cylinder_connected_placed_tip', '/doc/tk-series/rotary-attachment-tips'],
  [
    ['TK2', 'TK3'],
    'LASER_CYLINDER',
    'device.tk2.cylinder_connected_placed_tip',
    '/doc/tk-series/rotary-attachment-tips',
  ],
  [['BZ1'], 'SCREEN_PRINT', 'device.bz1.screen_print_tip_new', '/doc/bz1/screen-learn-more'],
  [
    ['NL3'],
    'LASER_CYLINDER',
    'device.nl2.laser_cic_tip.content',
    '/doc/nl3/RA-FAQ',
    'device.nl2.laser_cic_tip.link_text',
  ],
  [['NL3'], 'SCREEN_PRINT', 'device.nl2.right_install_frame', '/doc/bz1/screen-learn-more'],
]

/** What the user has to look after in a processing mode of a model. */
export function modeTip(ext: PanelExt | undefined, mode: unknown): FieldTip | undefined {
  // Handled before the table because its link is an action, while a row can only hold a page.
  if (ext?.id === 'NL3' && mode === 'INK_PRINT') {
    return { text: 'device.nl2.ink_tip', linkText: 'device.nl2.ink_link_click', link: () => testInkHead(ext) }
  }
  // The first row that fits both model and mode wins, so a second row for the same pair would
  // never show. For example, HW3 with HONEYCOMB_PANEL passes over the two rows it shares with HW2
  // and stops at its own.
  const found = MODE_TIPS.find(([models, tipMode]) => models.includes(ext?.id ?? '') && tipMode === mode)
  if (!found) return undefined
  const [, , text, page, linkText = 'device.common.learn_more'] = found
  return { text, linkText, link: linkAddress(page) }
}

function testInkHead(ext: PanelExt) {
  // Without an `emit` the event is skipped, but the click is still tracked.
  ext.emit?.('SHOW_INK_PRINT_HEAD_TEST', true)
  kitServices.track('buttonClick', { elementId: 'NL3Nozzle', type: 'topTips' })
}

/** The tip below a field's row. */
export function fieldTip(name: string | undefined, value: unknown, ext: PanelExt | undefined): FieldTip | undefined {
  if (name === 'mode') return modeTip(ext, value)
  if (name !== 'material') return undefined
  // Without an application context the list is empty, so no tip appears. Ids are compared
  // strictly: a value of "5" would not find the material 5.
  const materials: { id: number; isMirror?: boolean }[] = ext?.appContext?.getMaterialList ?? []
  return materials.find(({ id }) => id === value)?.isMirror
    ? {
        text: 'device.material.mirror_tips',
        linkText: 'device.material.mirror_jump_tips',
        link: linkAddress('/community/NL3/tips-vinyl'),
      }
    : undefined
}
