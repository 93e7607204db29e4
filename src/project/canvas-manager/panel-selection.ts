import { shallowRef } from 'vue'
import { SUB_EDIT_MODE } from '@/canvas/core/constants'
import type { BitmapMaskState } from '@/canvas/core/selection-report'
import type { DisplayJSON } from '@/canvas/scene/display/types'
import type { PageList } from './pages'

/** Attributes of the selected elements together: their place and size, and all that a single one has. */
export type SelectedAttributes = Partial<Omit<DisplayJSON, 'type'>> & { type?: string }

export interface SelectionInfo {
  selectedJSON?: DisplayJSON[]
  /** Groups count once. */
  selectedLength?: number
  groupJSON?: SelectedAttributes
  bitmapMask?: BitmapMaskState
  isGroup?: boolean
  enableCombine?: boolean
}

export const TextSelectType = { empty: 'empty', piece: 'piece', all: 'all' } as const
export type TextSelectType = keyof typeof TextSelectType

/** The selection as the panels see it. */
export class PanelSelection {
  readonly info = shallowRef<SelectionInfo>({})

  constructor(private readonly pages: PageList) {}

  /** The canvas tells what is selected now. */
  follow(info: SelectionInfo = {}): void {
    this.info.value = info
  }

  get records(): DisplayJSON[] {
    return this.info.value.selectedJSON ?? []
  }

  get ids(): string[] {
    return this.records.map(({ id }) => id)
  }

  get count(): number {
    return this.info.value.selectedLength || this.records.length
  }

  /** The selection as a whole. */
  get group(): SelectedAttributes | undefined {
    return this.info.value.groupJSON
  }

  /** Selected part of an edited text: all, some or nothing. */
  textPart(): TextSelectType {
    const { curSubEditMode } = this.pages.canvas?.modes ?? {}
    if (curSubEditMode?.name !== SUB_EDIT_MODE.TEXT_EDIT) return TextSelectType.empty
    const { start = 0, end = 0 } = curSubEditMode.editor?.selection ?? {}
    if (start === end) return TextSelectType.empty
    const { length = 0 } = this.records[0]?.text ?? ''
    return start === 0 && end === length ? TextSelectType.all : TextSelectType.piece
  }
}
