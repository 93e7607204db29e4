/*
 * Connects the node tools of the panel with the vector editor on the canvas. Events from the tools
 * are tracked and passed to the canvas's modes or its current sub-editor, while a watcher on the
 * selection brings back what the selected nodes have in common. isAddMode is set by events alone;
 * isCutting is set by events and read again from the editor whenever the selection info changes.
 */
import { isEqual } from 'es-toolkit'
import { watch } from 'vue'
import { ButtonNames, EventNames } from '@/common/analytics-names'
import {
  ChangeNodeTypeEvent,
  CutToolEvent,
  DeleteNodeEvent,
  EnterVecEditorEvent,
  FinishVecEditorEvent,
} from '@/common/canvas-events'
import { toFixedNumber } from '@/common/numbers'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { services } from '@/app/services'
import { BaseViewModel } from '@/app/view-model/base-view-model'
import { removeSelected } from '@/canvas/core/actions/remove'
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/core/constants'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { dCanvasManager } from './canvas-manager'

const WITH_NODES: readonly string[] = ['LINE', 'RECT', 'CIRCLE', 'POLYGON', 'PATH', 'PEN']

/**
 * These ids serve tracking only; the editor receives the type itself.
 */
const BUTTONS = {
  STRAIGHT: ButtonNames.straightPoint,
  NO_MIRRORING: ButtonNames.symmetricalPoint,
  MIRROR_ANGLE: ButtonNames.asymmetricalPoint,
  MIRROR_ANGLE_AND_LENGTH: ButtonNames.anchorSymmetricalPoint,
}

const createState = () => ({
  /** Each kind and each coordinate of the selected nodes once. */
  curAnchorType: [] as string[],
  x: [] as number[],
  y: [] as number[],
  selectedNum: 0,
  isAddMode: false,
  /** The selected element can be edited by its nodes. */
  enable: false,
  isCutting: false,
})

type State = ReturnType<typeof createState>

/**
 * A Set keeps the order of first appearance, so the values come in the order of the selection.
 */
const distinctValues = <T>(values: T[]): T[] => [...new Set(values)]

/** Opens the selected path, or begins a new one. */
function openVectorEditor({ modes, selection }: DCanvas, isPen: boolean): void {
  const [display] = selection.displays
  // Must stay ahead of the check below: a new path needs no selected element.
  if (isPen) return modes.updateEditMode(EDIT_MODE.PEN)
  if (!display) throw new Error('must select a display object to enter vector editor')
  modes.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { display: display.id })
}

/** The tools for the nodes of a path. */
export class NodeViewModel extends BaseViewModel<State> {
  protected createState(): State {
    return createState()
  }

  protected setEventHandler(): void {
    this.registerEventHandler(EnterVecEditorEvent, ({ isPenMode = false }) => {
      sensorsTrack(EventNames.edit, { name: 'nodeEdit', type: 'nodeEditButton' })
      openVectorEditor(dCanvasManager.pages.requireCanvas(), isPenMode)
      // Reached only if the editor was opened; when openVectorEditor throws, the state stays as it
      // was.
      this.updateState({ isAddMode: isPenMode, isCutting: false })
    })
    this.registerEventHandler(FinishVecEditorEvent, () => {
      sensorsTrack(EventNames.edit, { name: 'vectorDrawExit' })
      dCanvasManager.pages.canvas?.modes.finishCurMode()
      this.updateState({ isAddMode: false, isCutting: false })
    })
    this.registerEventHandler(DeleteNodeEvent, () => removeSelected(dCanvasManager.pages.requireCanvas()))
    this.registerEventHandler(ChangeNodeTypeEvent, ({ type }) => {
      sensorsTrack(EventNames.buttonClick, { elementId: BUTTONS[type] })
      // Without a canvas, an open sub-editor or support for this call, the chain ends quietly and
      // nothing changes.
      dCanvasManager.pages.canvas?.modes.curSubEditMode?.editor?.updateAnchorType?.(type)
    })
    this.registerEventHandler(CutToolEvent, ({ cut }) => {
      sensorsTrack(EventNames.buttonClick, { elementId: cut ? ButtonNames.scissor : ButtonNames.cuttingCompleted })
      dCanvasManager.pages.canvas?.modes.curSubEditMode?.editor?.toggleVectorEditorTool?.({
        name: 'Cutting',
        args: { available: cut },
      })
      this.updateState({ isCutting: cut })
    })
  }

  protected override initWatch(): void {
    // Runs once at the start too, so that a selection made earlier is shown.
    watch(dCanvasManager.selection.info, () => this.readSelection(), { immediate: true })
  }

  private readSelection(): void {
    const { records, group } = dCanvasManager.selection
    const { fractionDigits } = services.settingManager.unit.value
    // Rounding comes before removing duplicates: with two decimals, 10.004 and 10.001 count as one
    // value, 10. A missing coordinate counts as 0.
    const places = (key: 'x' | 'y') =>
      distinctValues(records.map((item) => toFixedNumber(item[key] ?? 0, fractionDigits)))
    // Records may be whole elements as well as nodes. One without cpType adds an empty string to
    // the kinds, and enable needs exactly one record whose group type is in WITH_NODES; a single
    // ANCHOR_POINT therefore leaves it false.
    const next: Partial<State> = {
      x: places('x'),
      y: places('y'),
      curAnchorType: distinctValues(records.map((item) => (item as { cpType?: string }).cpType ?? '')),
      selectedNum: records.length,
      enable: records.length === 1 && WITH_NODES.includes(group?.type ?? ''),
      // Steps back and forth open and close the editor too.
      isCutting: !!dCanvasManager.pages.canvas?.modes.curSubEditMode?.editor?.isCutting,
    }
    // The arrays are built anew each time, so they are compared by content; only fields that
    // differ reach updateState.
    const changes = Object.entries(next).filter(([key, value]) => !isEqual(value, this._uiState[key as keyof State]))
    this.updateState(Object.fromEntries(changes))
  }
}
