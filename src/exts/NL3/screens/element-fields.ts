/*
 * Builds the form fields of an element for each processing type, and works out which further
 * values follow from a choice in that form. Small factories make select and slider items; those
 * that never change are built once at load, while the head choice and the pen list are rebuilt on
 * each call of elementFields, since they depend on the mode, the heads and the user's own pens.
 * Lists mix field names given as strings with items built here, and their order is the order of
 * the form. alongWith goes back to the same catalogues with the chosen value to find what belongs
 * to it.
 */
import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { dropFields, ELEMENT_FIELDS, type FieldsMap } from '@lathmere/framework'
import type { FieldOption, FormItem, PenFieldOption, SliderAttrs } from '@lathmere/kit'
import { PRESSES, PRESSURES } from '../catalogues'
import { HEADS, type HeadName } from '../heads'
import { OFFICIAL_PENS, type PenOption } from '../pens/pens'

/** The heads in the order in which they are offered. */
const ORDER: readonly HeadName[] = [
  'ACTIVE_CUT',
  'ACTIVE_DISC',
  'BRUSH',
  'PASSIVE_KNIFE',
  'ACTIVE_PRESS',
  'PRINTER',
  'LASER',
]

const choice = (name: string, label: string, options: FieldOption[]): FormItem => ({
  name,
  label,
  widget: 'select',
  widgetAttrs: { options },
})

/**
 * An empty unit stays an empty string, so no bare brackets appear, while 'g' becomes '(g)'. The
 * digits and the parent element stand after the spread and so win over anything of that name in
 * the limits.
 */
const slider = (name: string, label: string, unit: string, limits: SliderAttrs): FormItem => ({
  name,
  label,
  widget: 'slider',
  unitExtra: unit && `(${unit})`,
  widgetAttrs: { ...limits, digits: 0, parentEle: '.q-form' },
})

/**
 * The processing type is the key of the limits. It needs an entry in PRESSURES: the exclamation
 * mark quiets the type check alone, and a type without one would give a slider without limits.
 */
const pressure = (type: string, label = 'device.common.cut_pressure', name = 'cutValue'): FormItem =>
  slider(name, label, 'g', PRESSURES[type]!)

const LASERS = choice(
  'laser',
  'device.nl2.work_head_type',
  ['10', '20'].map((watts) => ({ value: `laser_${watts}W`, label: `${watts} W` })),
)
/**
 * The keys of PRESSES become the option values, which is what lets alongWith look up the width by
 * the chosen value later.
 */
const PRESS = choice(
  'press',
  'device.nl2.transfer_type',
  Object.entries(PRESSES).map(([value, press]) => ({ value, label: press!.label })),
)
const CUTS: FormItem = {
  name: 'cut_times',
  label: 'device.common.pass',
  widget: 'number',
  inline: true,
  widgetAttrs: { min: 1, max: 10, digits: 0, allowEmpty: false, parentEle: '.q-form' },
}
const BORDER: FormItem = {
  name: 'useBorder',
  label: 'device.nl2.stroke',
  widget: 'switch',
  inline: true,
  labelSuffix: {
    widget: 'popover',
    widgetAttrs: { triggerSlot: { icon: 'infomation' }, content: 'device.nl2.stroke_tip' },
  },
}
const INTENSITY = slider('colorDensity', 'device.nl2.intensity', '', { min: 10, max: 100, step: 10 })

interface PenChoice {
  readonly own: readonly PenOption[]
  manage(): void
}

/**
 * Offers the official pens and the user's own in two groups. Each pen is copied, so the widget
 * holds objects of its own instead of the entries of the catalogue; the copy is shallow.
 */
function pens({ own, manage }: PenChoice, label: string): FormItem {
  const group = (key: string, label: string, list: readonly PenOption[]): PenFieldOption => ({
    key,
    label,
    children: list.map((pen) => ({ ...pen })),
  })
  const options = [
    group('office', 'device.nl2.quorvel_pen', OFFICIAL_PENS),
    group('custom', 'device.nl2.user_defined_pen', own),
  ]
  return { name: 'brush', label, widget: 'selectOption', widgetAttrs: { options, onShowBrushModal: manage } }
}

/** Fields of an element, with the heads that can work it where the user may choose one. */
export function elementFields(mode: string, heads: readonly string[], penChoice: PenChoice): FieldsMap {
  const isCombined = mode === MODE.FREE_COMBINATION
  const hasChoice = isCombined || mode === MODE.KNIFE_COMBINE
  // Filtering ORDER rather than the given heads keeps the sequence fixed and drops unknown names
  // and duplicates: LASER, BRUSH, LASER comes out as BRUSH, LASER.
  const offered = ORDER.filter((head) => heads.includes(head))
  const head = choice(
    'processHead',
    'device.nl2.work_head',
    offered.map((value) => ({ value, label: HEADS[value].label })),
  )
  const fields = (...own: (string | FormItem)[]) => ['processIgnore', ...(hasChoice ? [head] : []), ...own]
  // The first entry of the framework's list is left out, because fields puts its own beginning in
  // front. A change to the order of that list would therefore change what is lost here.
  const laser = (type: string) => fields(...(hasChoice ? [LASERS] : []), ...ELEMENT_FIELDS[type]!.slice(1))
  const plan = ['processingType', 'materialType']
  // One list serves both lines and blocks, with the pressure limits of lines.
  const pen = fields(
    pens(penChoice, isCombined ? 'device.nl2.work_head_type' : 'device.nl2.passive_brush_head'),
    ...plan,
    pressure(TYPE.BRUSH_PAINTING_LINE, 'device.nl2.pen_pressure', 'brushValue'),
    'speed',
    'repeat',
  )
  const press = fields(PRESS, ...plan, pressure(TYPE.ACTIVE_PRESS, 'device.nl2.press_pressure'), 'speed', 'repeat')
  return {
    [TYPE.VECTOR_ENGRAVING]: laser(TYPE.VECTOR_ENGRAVING),
    [TYPE.FILL_VECTOR_ENGRAVING]: laser(TYPE.FILL_VECTOR_ENGRAVING),
    [TYPE.VECTOR_CUTTING]: [...laser(TYPE.VECTOR_CUTTING), ...dropFields(4, '/doc/nl3/lower-focus')],
    [TYPE.BITMAP_ENGRAVING]: laser(TYPE.BITMAP_ENGRAVING),
    [TYPE.KNIFE_CUTTING]: fields(...plan, pressure(TYPE.KNIFE_CUTTING), 'speed', 'repeat'),
    [TYPE.ACTIVE_KNIFE_CUT]: fields(...plan, pressure(TYPE.ACTIVE_KNIFE_CUT), 'speed', CUTS),
    [TYPE.ACTIVE_DISC_PRESS]: fields(...plan, pressure(TYPE.ACTIVE_DISC_PRESS), 'speed', 'repeat'),
    [TYPE.ACTIVE_PRESS]: press,
    [TYPE.ACTIVE_PRESS_FILL]: [...press, BORDER],
    [TYPE.BRUSH_PAINTING_LINE]: pen,
    [TYPE.BRUSH_PAINTING_BLOCK]: pen,
    [TYPE.INK_PRINT]: fields(...plan, INTENSITY, 'repeat'),
  }
}

/** Further values that change with a choice. */
export function alongWith(name: string, value: unknown, own: readonly PenOption[]): object | undefined {
  if (name === 'press') return { pressWidth: PRESSES[String(value)]?.width }
  if (name !== 'brush') return {}
  // Official pens are searched first, so they win over a user's pen with the same value. A value
  // found in neither list gives undefined, not the empty object that other fields get.
  const pen = [...OFFICIAL_PENS, ...own].find((option) => option.value === value)
  return pen && { officeBrush: pen.office, brushData: pen }
}
