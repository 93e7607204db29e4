import type { FieldOption, NumberAttrs, SliderAttrs } from '../field-kinds'
import type { FormItem, FormValues } from '../types'

/** Pads show the keys left of the form, which stays in view. */
const BESIDE_FORM = '.q-form'

const options = (...list: [value: unknown, label: string, details?: Partial<FieldOption>][]): FieldOption[] =>
  list.map(([value, label, details]): FieldOption => ({ value, label, ...details }))

const help = (
  text: string,
  details: Partial<FormItem<'popover'>> = {},
  button?: { label: string; href: string },
): FormItem<'popover'> => ({
  widget: 'popover',
  ...details,
  widgetAttrs: { triggerSlot: { icon: 'infomation' }, content: button ? { text, button } : text },
})

const isCylinder = ({ mode }: FormValues) => mode === 'LASER_CYLINDER'
const plansOwnPath = ({ pathPlanning }: FormValues) => pathPlanning === 'custom'
const hasBreakPoints = ({ enableBreakPoint }: FormValues) => !!enableBreakPoint

const rotaryHelp = help('device.common.rotary_attachment_type_tip', { visible: isCylinder })

const slider = (
  name: string,
  label: string,
  unit: string,
  limits: SliderAttrs,
  details: Partial<FormItem<'slider'>> = {},
): FormItem<'slider'> => ({
  name,
  label,
  widget: 'slider',
  unitExtra: unit && `(${unit})`,
  ...details,
  widgetAttrs: { ...limits, digits: 0, unit, parentEle: BESIDE_FORM, ...details.widgetAttrs },
})

const number = (
  name: string,
  label: string,
  unit: string,
  limits: NumberAttrs,
  details: Partial<FormItem<'number'>> = {},
): FormItem<'number'> => ({
  name,
  label,
  widget: 'number',
  inline: true,
  unitExtra: unit && `(${unit})`,
  ...details,
  widgetAttrs: { digits: 0, allowEmpty: false, parentEle: BESIDE_FORM, ...limits },
})

const length = (
  name: string,
  label: string,
  details: Partial<FormItem<'unitInput'>> = {},
  limits: NumberAttrs = {},
): FormItem<'unitInput'> => ({
  name,
  label,
  widget: 'unitInput',
  ...details,
  widgetAttrs: { parentEle: BESIDE_FORM, ...limits },
})

const onOff = (name: string, label: string, details: Partial<FormItem<'switch'>> = {}): FormItem<'switch'> => ({
  name,
  label,
  widget: 'switch',
  inline: true,
  ...details,
})

const choice = (
  name: string,
  label: string,
  choices: FieldOption[],
  details: Partial<FormItem<'select'>> = {},
): FormItem<'select'> => ({
  name,
  label,
  widget: 'select',
  ...details,
  widgetAttrs: { options: choices, ...details.widgetAttrs },
})

const thickness = length('thickness', 'device.common.thickness', { inline: true }, { emptied: 'min' })
const focalLength = length('focalLength', 'device.common.focal_length', { inline: true }, { emptied: 'min' })

const quickMeasurement: FormItem = {
  name: 'quickMeasurementBtn',
  widget: 'button',
  icon: 'new-device-auto-measure',
  disabled: ({ mode }) => mode !== 'LASER_PLANE' && mode !== 'LASER_CYLINDER',
}
const preciseMeasurement: FormItem = {
  name: 'preciseMeasurementBtn',
  widget: 'button',
  icon: 'new-device-measure',
  disabled: isCylinder,
}

// A size that isn't the object's own would ruin it: an emptied field stays empty.
const perimeter = length(
  'perimeter',
  'device.common.perimeter',
  { unitExtra: true },
  { min: 3, max: 377, allowEmpty: true },
)
const diameter = length(
  'diameter',
  'device.common.diameter',
  { unitExtra: true },
  { min: 1, max: 120, allowEmpty: true },
)

const pathPlanning = choice(
  'pathPlanning',
  'device.common.processing_path',
  options(['auto', 'device.common.auto_planning'], ['custom', 'device.common.user_defining']),
  {
    labelSuffix: help(
      'device.processing_attrs.processing_path_tips',
      { label: 'device.common.process_path' },
      { label: 'device.processing_attrs.processing_path_know_more', href: '/doc/device/process-path' },
    ),
  },
)
const fillPlanning = choice(
  'fillPlanning',
  'device.common.fill_path',
  options(['group', 'device.common.all_together'], ['separate', 'device.common.one_by_one']),
  { visible: plansOwnPath, widgetAttrs: { defaultValue: 'separate' } },
)
const isProcessByLayer = onOff('isProcessByLayer', 'device.common.process_path_by_layer', { visible: plansOwnPath })
const greedyTsp = onOff('dreedyTsp', 'device.common.smart_scan', {
  visible: (values) => !!values.supportDreedyTsp && plansOwnPath(values),
})

const DENSITIES = [
  ...Array.from({ length: 10 }, (_, index) => 10 + index * 10),
  ...Array.from({ length: 10 }, (_, index) => 120 + index * 20),
]

const group = (label: string, childs: FormItem[], details: FormItem<undefined>): FormItem => ({
  label,
  type: 'group',
  childs,
  ...details,
})

/** Every field of the mode's and of the elements' forms, by the key under which machines ask for it. */
export const processingFields: Readonly<Record<string, FormItem>> = {
  mode: choice('mode', 'device.common.mode', [], { labelSuffix: rotaryHelp }),
  material: { name: 'material', label: 'device.common.material', widget: 'material', dividerLine: 'divider-line' },
  thickness,
  thicknessGroup: group('device.common.thickness', [thickness, quickMeasurement, preciseMeasurement], {
    name: 'thicknessGroup',
    inline: true,
  }),
  focalLength,
  focalLengthGroup: group('device.common.focal_length', [focalLength, preciseMeasurement, quickMeasurement], {
    name: 'focalLengthGroup',
  }),
  rotaryAttachmentType: choice(
    'rotaryAttachmentType',
    'device.common.rotary_attachment_type',
    options(['roller', 'device.common.roller'], ['catch', 'device.common.catch']),
    { widgetAttrs: { defaultValue: 'roller' }, labelSuffix: rotaryHelp },
  ),
  perimeter,
  diameter,
  catchMode: group('', [perimeter, diameter], {
    name: 'catchMode',
    direction: 'column',
    visible: ({ rotaryAttachmentType }) => rotaryAttachmentType === 'catch',
  }),
  lightSourceMode: choice(
    'lightSourceMode',
    'device.common.light_source_mode',
    options(
      ['red', 'device.common.red_light'],
      ['blue', 'device.common.blue_light'],
      ['blueRedMix', 'device.common.blue_red_light'],
    ),
    { widgetAttrs: { defaultValue: 'blue' } },
  ),
  processPath: choice(
    'processPath',
    'device.common.process_path',
    options(
      ['auto', 'device.common.process_path_by_auto', { desc: 'device.common.process_path_by_auto_desc' }],
      ['layer', 'device.common.process_path_by_layer', { desc: 'device.common.process_path_by_layer_desc' }],
    ),
    { widgetAttrs: { defaultValue: 'auto' } },
  ),
  pathPlanningGroup: group('', [pathPlanning, fillPlanning, isProcessByLayer, greedyTsp], {
    name: 'pathPlanningGroup',
    direction: 'column',
  }),
  pathPlanning,
  isProcessByLayer,
  greedyTsp,

  processIgnore: onOff('processIgnore', 'device.element_container.output', {
    disabled: false,
    itemClass: 'process-ignore',
  }),
  processingType: choice('processingType', 'device.element_container.output_type', []),
  materialType: {
    name: 'materialType',
    label: 'device.element_container.param',
    widget: 'paramSelect',
    labelSuffix: help(
      'device.processing_attrs.parameter_tips',
      { visible: ({ materialType }) => materialType === 'official' },
      { label: 'device.processing_attrs.know_more', href: '/article/1222' },
    ),
  },
  power: slider('power', 'device.common.power', '%', { min: 1, max: 100 }),
  cutPressure: slider('cutPressure', 'device.common.cut_pressure', 'g', { min: 45, max: 360 }),
  speed: slider('speed', 'device.common.speed', 'mm/s', { min: 1 }),
  repeat: number('repeat', 'device.common.pass', '', { min: 1, max: 10 }),
  density: choice(
    'density',
    'device.common.lines_per_cm',
    DENSITIES.map((value) => ({ value, label: value })),
    { inline: true },
  ),
  bitmapMode: choice(
    'bitmapMode',
    'device.common.bitmap_mode',
    options(
      ['grayscale', 'device.common.grayscale'],
      ['Jarvis', 'device.common.jarvis'],
      ['Bayer', 'device.common.bayer'],
      ['Floyd', 'device.common.floyd'],
      ['Stucki', 'device.common.stucki'],
      ['Atkinson', 'device.common.atkinson'],
      ['Sierra', 'device.common.sierra'],
    ),
    { inline: true },
  ),
  bitmapScanMode: choice(
    'bitmapScanMode',
    'device.common.bitmap_scan_mode',
    options(['zMode', 'device.common.z_mode'], ['oneWay', 'device.common.one_way']),
    { inline: true },
  ),
  enableBreakPoint: onOff('enableBreakPoint', 'device.common.break_points'),
  breakPointSize: number(
    'breakPointSize',
    'device.common.break_point_size',
    'mm',
    { min: 0.2, max: 1, step: 0.1, digits: 1 },
    { visible: hasBreakPoints },
  ),
  breakPointMode: choice(
    'breakPointMode',
    'device.common.break_point_mode',
    options(['count', 'device.common.break_point_by_count'], ['distance', 'device.common.break_point_by_distance']),
    { visible: hasBreakPoints },
  ),
  breakPointCount: slider(
    'breakPointCount',
    'device.common.break_point_count',
    '',
    { min: 1, max: 50 },
    {
      visible: (values) => hasBreakPoints(values) && values.breakPointMode === 'count',
    },
  ),
  breakPointDistance: slider(
    'breakPointDistance',
    'device.common.break_point_distance',
    'mm',
    { min: 10, max: 1000 },
    {
      visible: (values) => hasBreakPoints(values) && values.breakPointMode === 'distance',
    },
  ),
  breakPointPower: number(
    'breakPointPower',
    'device.common.break_point_power',
    '%',
    { min: 0, max: 90 },
    { visible: hasBreakPoints },
  ),
  bitmapEngraveMode: {
    name: 'bitmapEngraveMode',
    label: 'device.common.engrave_mode',
    widget: 'radioGroup',
    widgetAttrs: {
      options: options(['normal', 'device.common.normal_mode'], ['dot', 'device.common.dot_mode']),
    },
  },
  dotDuration: slider('dotDuration', 'device.common.dot_duration', 'μs', { min: 10, max: 3000, step: 10 }),
  dpi: slider('dpi', 'device.common.dpi', '', { min: 1, max: 1270 }),
  powerRange: {
    ...slider(
      'powerMinMaxRange',
      'device.common.power_range',
      '%',
      { min: 1, max: 100 },
      {
        visible: ({ bitmapEngraveMode, bitmapMode }) => bitmapEngraveMode === 'dot' && bitmapMode === 'grayscale',
      },
    ),
    widget: 'sliderRange',
  },
  frequency: slider(
    'frequency',
    'device.common.frequency',
    'kHz',
    { min: 30, max: 60 },
    {
      visible: ({ processingLightSource }) => processingLightSource === 'red',
    },
  ),
  enableKerf: onOff('enableKerf', 'device.common.enable_kerf', {
    unitExtra: '(mm)',
    labelSuffix: help(
      'device.enable_kerf.tip',
      {},
      { label: 'device.processing_attrs.know_more', href: '/doc/laser-kerf' },
    ),
  }),
  kerfDistance: slider(
    'kerfDistance',
    'device.common.kerf_distance',
    '',
    { min: -1, max: 1, step: 0.01 },
    {
      widgetAttrs: { digits: 2 },
      visible: ({ enableKerf }) => !!enableKerf,
    },
  ),
}
