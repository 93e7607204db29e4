import type { Display } from '../../scene/display/display'
import { newGroupTag } from '../../scene/display/types'
import type { CanvasParts } from '../parts'
import { byZOrder, slotWidth, stackAbove, type GroupRecord } from '../z-order'

/** Switches that are toggled together: a display's own and its group's. */
const SWITCHES = {
  visible: { own: 'visibleState', group: 'visible', isGroupInverted: false, event: 'visibleState' },
  lock: { own: 'lockState', group: 'enableTransform', isGroupInverted: true, event: 'lockState' },
} as const

/** Puts new displays on top of the page, several of them as one group. Answers its tag. */
export function stackAsGroup(canvas: CanvasParts, displays: readonly Display[]): string {
  if (!displays.length) return ''
  const base = canvas.elements.topZOrder
  if (displays.length === 1) {
    displays[0].zOrder = base + 1
    canvas.transformer.tellChange('zOrder')
    return ''
  }
  const sorted = [...displays].sort(byZOrder)
  const tag = newGroupTag()
  for (const display of sorted) display.groupTag = tag
  stackAbove(sorted, base)
  canvas.page.addGroup(tag).zOrder = sorted[sorted.length - 1].zOrder
  canvas.transformer.tellChange('zOrder')
  return tag
}

/** Makes one group of displays. It stands where its topmost member stood. */
export function createGroup(
  canvas: CanvasParts,
  displays: readonly Display[] = canvas.selection.displays,
  { makesStep = true, autoSelected = true } = {},
): void {
  if (!displays.length) return
  canvas.page.renumber()
  const sorted = [...displays].sort(byZOrder)
  const top = sorted[sorted.length - 1]
  const base = canvas.elements.groups[top.groupTag]?.zOrder ?? top.zOrder
  const tag = newGroupTag()
  const width = slotWidth(sorted.length)
  sorted.forEach((display, i) => {
    display.zOrder = base + (i + 1) * width
    display.groupTag = tag
  })
  canvas.page.addGroup(tag)
  canvas.page.renumber()
  canvas.page.refresh(sorted)
  if (autoSelected) canvas.selection.set([...displays], [tag])
  canvas.transformer.tellChange('zOrder')
  if (makesStep) canvas.history.record(...displays)
}

export function breakGroup(canvas: CanvasParts, displays: readonly Display[] = canvas.selection.displays): void {
  const tags = new Set(displays.map(({ groupTag }) => groupTag))
  for (const display of displays) display.groupTag = ''
  canvas.page.refresh(displays)
  canvas.selection.set(
    [...displays],
    canvas.selection.groupTags.filter((tag) => !tags.has(tag)),
  )
  canvas.history.record(...displays)
}

function updateGroup(canvas: CanvasParts, groupTag: string, attributes: Partial<GroupRecord>): void {
  const record = canvas.elements.groups[groupTag] ?? canvas.page.addGroup(groupTag)
  for (const [key, value] of Object.entries(attributes))
    if (value !== undefined && key in record) Object.assign(record, { [key]: value })
  const members = canvas.elements.find().filter((display) => display.groupTag === groupTag)
  canvas.page.refresh(members, {
    ...(attributes.visible !== undefined && { visible: {} }),
    ...(attributes.enableTransform !== undefined && { lock: {} }),
  })
}

/** Changes a group's name, visibility or lock, as a step. */
export function editGroupById(canvas: CanvasParts, groupTag: string, attributes: Partial<GroupRecord>): void {
  updateGroup(canvas, groupTag, attributes)
  canvas.history.record(...canvas.elements.find().filter((display) => display.groupTag === groupTag))
  canvas.transformer.tellChange('groupMapAttributes')
}

/** Forgets groups without members. */
export function clearGroupMap(canvas: CanvasParts): void {
  const displays = canvas.elements.find()
  const used = new Set(displays.map(({ groupTag }) => groupTag))
  for (const tag of Object.keys(canvas.elements.groups)) if (!used.has(tag)) delete canvas.elements.groups[tag]
  canvas.history.record(...displays)
}

interface ToggleOptions {
  /** Whether the displays were named one by one: then their groups' switches stay as they are. */
  isSingly?: boolean
}

/** Shows displays or hides them. Answers whether they are shown now. */
export function toggleVisibleState(
  canvas: CanvasParts,
  displays: Display[] = canvas.selection.displays,
  options?: ToggleOptions,
): boolean {
  return toggleSwitch(canvas, 'visible', displays, options)
}

/** Locks displays or unlocks them. Answers whether they are locked now. */
export function toggleLockState(
  canvas: CanvasParts,
  displays: Display[] = canvas.selection.displays,
  options?: ToggleOptions,
): boolean {
  return toggleSwitch(canvas, 'lock', displays, options)
}

/** Turns a switch on or off. Groups that are selected as wholes keep their members' own switches. */
function toggleSwitch(
  canvas: CanvasParts,
  kind: keyof typeof SWITCHES,
  displays: Display[],
  { isSingly = false }: ToggleOptions = {},
): boolean {
  const { own, group, isGroupInverted, event } = SWITCHES[kind]
  const tags = isSingly ? [] : canvas.selection.groupTags
  const single = displays.filter(({ groupTag }) => !tags.includes(groupTag))
  // Whatever is still off goes on first.
  let isOn = single.some((display) => !display[own])
  if (tags.length && !isOn)
    isOn = tags.some((tag) => {
      const value = canvas.elements.groups[tag]?.[group] ?? true
      return isGroupInverted ? value : !value
    })
  for (const tag of tags) updateGroup(canvas, tag, { [group]: isGroupInverted ? !isOn : isOn })
  canvas.page.refresh(single, { [kind]: { value: isOn } })
  canvas.history.record(...displays)
  canvas.transformer.tellChange(event)
  return isOn
}

/** Shows everything that was hidden. */
export function showInvisible(canvas: CanvasParts): void {
  for (const record of [...Object.values(canvas.elements.groups), ...Object.values(canvas.elements.layers)])
    record.visible = true
  const displays = canvas.elements.find()
  canvas.page.refresh(displays, { visible: { value: true } })
  canvas.history.record(...displays)
}
