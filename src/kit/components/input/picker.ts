export interface PickerOption {
  text: string
  value: unknown
  disabled?: boolean
  [detail: string]: unknown
}

export interface PickerResult {
  selectedValues: unknown[]
  selectedOptions: (PickerOption | undefined)[]
}
