import type { Router } from 'vue-router'

/** Values of a form by field name. They belong to the form's owner. */
export type FormValues = Record<string, any>

export type Rule = boolean | ((values: FormValues) => unknown)

/** Called with the field's name and its new value; the field is busy until a returned promise settles. */
export type FormHandler = (name: string, value?: any, ...details: any[]) => unknown

/** What the fields read of the machine's extension. */
export interface PanelExt {
  id?: string
  config?: Record<string, any>
  apis?: Record<string, (...args: any[]) => any> | null
  appContext?: Record<string, any>
  [member: string]: any
}

interface ListedMaterial {
  id: number
  isCustom?: boolean
  isMirror?: boolean
  [field: string]: any
}

/** What the fields of forms ask of the application. */
export interface PanelContext {
  readonly info: { readonly connected?: boolean; readonly isInProcessing?: boolean }
  readonly router: Pick<Router, 'push' | 'back'>
  readonly currentMode?: string
  /** Materials, and the hints at those of one's own. */
  readonly getMaterialList: ListedMaterial[]
  readonly isCustomMaterialNewTips: boolean
  readonly isCustomMaterialAddTips: boolean
  clickCustomMaterialNewTips(): void
  clickCustomMaterialAddTips(): void
  /** What was chosen on the material page. */
  getLocalMaterial(): number | null | undefined
  setLocalMaterial(id: number | null): void
  getDomain(): { domain: { material: string } } | undefined
  /** The processing data of the open project. */
  readonly dataSource: any
  /** Sets of parameters that the user has saved. */
  getProcessingParamList(): any[]
  selectProcessingParam(id: string): void
  updateProcessParam(): unknown
  removeProcessingParam(id: string): void
  /** Measuring by hand may end with the wish to have the machine measure. */
  useGlobalParamStore(): { reAutomaticMeasurement: boolean }
  showManualDistanceModal(): void
}

export interface FieldOption {
  /** A message key or a text. */
  label: string | number
  value?: unknown
  /** "disable" offers the option no longer, but still names it. */
  status?: string
  disabled?: boolean
  icon?: string
  color?: string
  children?: FieldOption[]
  /** A sign beside the option that explains it. */
  popoverProps?: { icon?: string; click?: () => void }
  [detail: string]: unknown
}

/** Properties of a field's widget; models may add further ones. */
export interface FieldAttrs {
  options?: FieldOption[]
  min?: number
  max?: number
  step?: number
  digits?: number
  fractionDigits?: number
  scale?: number
  unit?: string
  prefix?: string
  suffix?: string
  placeholder?: string
  defaultValue?: unknown
  allowNull?: boolean
  allowEmpty?: boolean
  ignoreTranslate?: boolean
  multiState?: boolean
  type?: string
  /** Beside this element pads show the keyboard. */
  parentEle?: string
  extraKey?: string | string[]
  [property: string]: any
}

/** One field of a form. Keys that the form does not know go to the widget. */
export interface FormItem {
  name?: string
  widget?: string
  widgetAttrs?: FieldAttrs
  /** A message key or a text. */
  label?: string
  labelExtra?: string
  /** True shows the current unit of length, a text is shown as it is. */
  unitExtra?: boolean | string
  /** Stands after the label, in practice the help of the field. */
  labelSuffix?: FormItem | string
  prefix?: FormItem | string
  suffix?: FormItem | string
  showRedDot?: boolean
  inline?: boolean
  desc?: string
  descIcon?: string
  itemClass?: string
  dividerLine?: string
  hideBorder?: boolean
  visible?: Rule
  disabled?: Rule
  type?: string
  direction?: string
  childs?: FormItem[]
  hideInfoIcon?: boolean
  /** Shows the item's own value as a tip in place of its widget. */
  tipVisible?: boolean
  value?: any
  [property: string]: any
}

/** What every widget of a form is given. */
export interface WidgetProps {
  value?: any
  name?: string
  label?: string
  disabled?: boolean
  /** The last change is still being handled. */
  busy?: boolean
  /** The value stands for several that differ. */
  mixed?: boolean
  unit?: string
  ext?: PanelExt
  values?: FormValues
  attrs: FieldAttrs
}
