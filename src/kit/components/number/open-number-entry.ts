import { h, reactive } from 'vue'
import { isPad, mountComponent } from '../../base'
import { editableInputs, type NumberInput } from './inputs'
import NumberKeyboard from './NumberKeyboard.vue'
import PadNumberKeyboard from './PadNumberKeyboard.vue'
import type { Box } from './place-beside'

export interface NumberEntryOptions {
  /** The field that is edited; pads show the keys beside it. */
  targetEle?: string | Element
  /** With the position "left" the keys stand left of this container. */
  parentEle?: string | Element
  position?: 'left' | 'right'
  customOffsetY?: number
  focusedIndex?: number
  /** Above the fields of the phone's sheet. */
  title?: string
  unit?: string
  showMinus?: boolean
  customStyle?: Record<string, string>
  inputs: NumberInput[]
  /** Gets the inputs, which then hold what was typed. */
  confirmCallback?: (inputs: NumberInput[]) => void
  closeCallback?: () => void
  onClose?: () => void
}

export interface NumberEntryHandle {
  close(): void
  changePosition(box: Box): void
}

let opened: NumberEntryHandle | undefined

/** Opens the keyboard for numbers: beside the field on pads, as a sheet on phones. There is one at a time. */
export function openNumberEntry(options: NumberEntryOptions): NumberEntryHandle {
  opened?.close()
  opened = isPad() ? openBeside(options) : openSheet(options)
  return opened
}

function openBeside({ title: _title, onClose, ...options }: NumberEntryOptions): NumberEntryHandle {
  let keyboard: InstanceType<typeof PadNumberKeyboard> | null = null
  const view = mountComponent({
    render: () =>
      h(PadNumberKeyboard, {
        ...options,
        ref: (instance) => {
          keyboard = instance as typeof keyboard
        },
        onClose: () => {
          view.unmount()
          onClose?.()
        },
      }),
  })
  return { close: () => keyboard?.close(), changePosition: (box) => keyboard?.changePosition(box) }
}

function openSheet(options: NumberEntryOptions): NumberEntryHandle {
  const { title, unit, inputs, focusedIndex, showMinus, confirmCallback, closeCallback, onClose } = options
  const state = reactive({ show: true, inputs: editableInputs(inputs, showMinus) })
  const hide = () => {
    if (!state.show) return
    state.show = false
    closeCallback?.()
  }
  const view = mountComponent({
    render: () =>
      h(NumberKeyboard, {
        show: state.show,
        title,
        unit,
        focusIndex: focusedIndex,
        inputs: state.inputs,
        onKeyboardConfirm: () => {
          inputs.forEach((input, index) => {
            input.value = state.inputs[index].value
          })
          confirmCallback?.(inputs)
        },
        'onUpdate:show': hide,
        onClosed: () => {
          view.unmount()
          onClose?.()
        },
      }),
  })
  return { close: hide, changePosition: () => {} }
}
