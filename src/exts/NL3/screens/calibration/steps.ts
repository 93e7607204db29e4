import type { WizardStep } from '@lathmere/framework'
import type { CalibratedHead } from '../../head-records'
import { CALIBRATION_PICTURES as PICTURES } from './pictures'
import type { Phase } from './procedure'

/** The parts that differ between the heads. */
const TEXTS = {
  laser: {
    title: 'device.nl2.setting_of_calibration.laser_calibration',
    paper: 'device.nl2.calibration_laser.light_paper',
    head: 'device.nl2.calibration_laser.laser',
    border: 'device.nl2.calibration_laser.clean_border',
    fit: 'device.nl2.calibration_laser.install_laser_multi',
    lay: 'device.nl2.calibration_laser.push_cardboard_mat',
    find: 'device.nl2.calibration_laser.move_cross_over_process',
  },
  printer: {
    title: 'device.nl2.setting_of_calibration.ink_calibration',
    paper: 'device.nl2.calibration_ink.light_paper',
    head: 'device.nl2.calibration_ink.ink',
    border: 'device.nl2.calibration_ink.clean_border',
    fit: 'device.nl2.calibration_ink.install_ink_multi',
    lay: 'device.nl2.calibration_ink.install_paper',
    find: 'device.nl2.calibration_ink.move_work_head',
  },
}
export const titleOf = (kind: CalibratedHead): string => TEXTS[kind].title

/** The notice and the materials come before the marks. */
export const FIRST_MARK = 2

/** Step of the wizard while a mark is made and found. */
function phaseOf(kind: CalibratedHead, mark: number, phase: Phase): WizardStep {
  const { lay, find } = TEXTS[kind]
  switch (phase) {
    case 'laying':
    case 'typing':
      return { picture: PICTURES.laying(mark), summary: mark ? 'device.nl2.calibration_laser.board_on_baseplate' : lay }
    case 'measuring':
    case 'sending':
      return {
        picture: PICTURES.measuring(kind, mark),
        summary: 'device.nl2.calibration_measure.measuring_now',
        note: 'device.nl2.calibration_measure.not_open_gap_machine',
      }
    case 'atButton':
      return { picture: PICTURES.atButton, summary: 'device.nl2.calibration_measure.click_button_calibration_file' }
    case 'working':
      return { picture: PICTURES.working(kind, mark), summary: 'device.process.btn_is_processing' }
    case 'finding':
      return { picture: PICTURES.finding(mark), summary: find }
  }
}

export function calibrationSteps(kind: CalibratedHead, mark: number, phase: Phase): readonly WizardStep[] {
  const { paper, head, border, fit } = TEXTS[kind]
  const markStep = (index: number) => phaseOf(kind, index, index === mark ? phase : 'laying')
  return [
    {
      name: 'device.nl1.wizard_start',
      picture: PICTURES.head(kind),
      note: 'device.nl2.calibration_know_tips.last_description',
      summary: [
        'device.nl2.calibration_know_tips.before_calibration',
        'device.nl2.calibration_know_tips.star_test_description',
      ],
      lines: [
        'device.nl2.calibration_know_tips.one_description',
        'device.nl2.calibration_know_tips.two_description',
        'device.nl2.calibration_know_tips.three_description',
      ],
    },
    {
      name: 'device.nl1.wizard_prepare',
      picture: PICTURES.materials(kind),
      summary: 'device.nl2.prepare_materials',
      lines: [
        paper,
        'device.nl2.calibration_laser.three_mm_wood',
        head,
        'device.nl2.calibration_laser.triangular_panel',
        border,
      ],
      note: fit,
    },
    { name: 'device.nl2.calibration_laser.paper_test', ...markStep(0) },
    { name: 'device.nl2.calibration_laser.wood_test', ...markStep(1) },
    {
      name: 'device.modal.done',
      picture: PICTURES.done,
      summary: 'device.nl2.calibration_success_modal.calibration_done',
    },
  ]
}
