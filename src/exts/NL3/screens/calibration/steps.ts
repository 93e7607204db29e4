import type { WizardStep } from '@lathmere/framework'
import type { CalibratedHead } from '../../head-records'
import { CALIBRATION_PICTURES as PICTURES } from './pictures'
import type { Phase } from './procedure'

const text = (name: string) => `device.nl2.${name}`

/** The parts that differ between the heads. */
const TEXTS = {
  laser: {
    title: text('setting_of_calibration.laser_calibration'),
    group: 'calibration_laser',
    paper: 'light_paper',
    head: 'laser',
    fit: 'install_laser_multi',
    lay: 'push_cardboard_mat',
    find: 'move_cross_over_process',
  },
  printer: {
    title: text('setting_of_calibration.ink_calibration'),
    group: 'calibration_ink',
    paper: 'light_paper',
    head: 'ink',
    fit: 'install_ink_multi',
    lay: 'install_paper',
    find: 'move_work_head',
  },
}
export const titleOf = (kind: CalibratedHead): string => TEXTS[kind].title

/** The notice and the materials come before the marks. */
export const FIRST_MARK = 2

/** Step of the wizard while a mark is made and found. */
function phaseOf(kind: CalibratedHead, mark: number, phase: Phase): WizardStep {
  const { group, lay, find } = TEXTS[kind]
  const own = (name: string) => text(`${group}.${name}`)
  const measuring = (name: string) => text(`calibration_measure.${name}`)
  switch (phase) {
    case 'laying':
    case 'typing':
      return { picture: PICTURES.laying(mark), summary: mark ? text('calibration_laser.board_on_baseplate') : own(lay) }
    case 'measuring':
    case 'sending':
      return {
        picture: PICTURES.measuring(kind, mark),
        summary: measuring('measuring_now'),
        note: measuring('not_open_gap_machine'),
      }
    case 'atButton':
      return { picture: PICTURES.atButton, summary: measuring('click_button_calibration_file') }
    case 'working':
      return { picture: PICTURES.working(kind, mark), summary: 'device.process.btn_is_processing' }
    case 'finding':
      return { picture: PICTURES.finding(mark), summary: own(find) }
  }
}

export function calibrationSteps(kind: CalibratedHead, mark: number, phase: Phase): readonly WizardStep[] {
  const { group, paper, head, fit } = TEXTS[kind]
  const own = (name: string) => text(`${group}.${name}`)
  const know = (name: string) => text(`calibration_know_tips.${name}`)
  const shared = (name: string) => text(`calibration_laser.${name}`)
  const markStep = (index: number) => phaseOf(kind, index, index === mark ? phase : 'laying')
  return [
    {
      name: 'device.nl1.wizard_start',
      picture: PICTURES.head(kind),
      note: know('last_description'),
      summary: [know('before_calibration'), know('star_test_description')],
      lines: [know('one_description'), know('two_description'), know('three_description')],
    },
    {
      name: 'device.nl1.wizard_prepare',
      picture: PICTURES.materials(kind),
      summary: text('prepare_materials'),
      lines: [own(paper), shared('three_mm_wood'), own(head), shared('triangular_panel'), own('clean_border')],
      note: own(fit),
    },
    { name: shared('paper_test'), ...markStep(0) },
    { name: shared('wood_test'), ...markStep(1) },
    {
      name: 'device.modal.done',
      picture: PICTURES.done,
      summary: text('calibration_success_modal.calibration_done'),
    },
  ]
}
