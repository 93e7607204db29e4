import type { DisplayJSON } from '@/canvas/scene/display/types'
import { isGroupTag } from '@/canvas/scene/display/types'
import type { ProjectFonts } from '@/canvas/scene/fonts/missing-fonts'
import type { FontManager } from '@/canvas/scene/fonts/font-manager'
import { adaptMText, isTextNeededAdapt } from '@/canvas/scene/text/legacy'
import { fontAttrsOfStyle } from '@/canvas/scene/text/style'
import { detectSupportTextToPath } from '@/canvas/scene/text/to-paths'
import { newGroupRecord, type GroupMap, type GroupRecord } from '@/canvas/core/z-order'
import { DEFAULT_LAYER_COLOR } from '../canvas-manager/layer-colors'
import type { CanvasPageData } from '../canvas-manager/types'

/** This build stored the sharpness of pictures too low. */
const WITHOUT_SHARPNESS = { version: '2.0.77-nl3', missing: 50 }

/** Pages that are in today's form, and whether texts of the first editor were found on them. */
const converted = new WeakMap<CanvasPageData, { hasBetaText: boolean }>()

function convertDisplay(display: DisplayJSON, version: string): boolean {
  const color = display.layerTag || display.layerColor || display.originColor || DEFAULT_LAYER_COLOR
  display.layerTag ||= color
  display.layerColor ||= color
  display.visibleState ??= true
  display.enableTransform ??= true
  display.lockState ??= !display.enableTransform
  if (version === WITHOUT_SHARPNESS.version && display.type === 'BITMAP')
    display.sharpness = (display.sharpness ?? 0) + WITHOUT_SHARPNESS.missing
  if (display.type !== 'TEXT') return false
  const isBeta = isTextNeededAdapt(display)
  if (isBeta) Object.assign(display, adaptMText(display))
  if (display.style) display.style.fontSource ??= 'system'
  return isBeta
}

function convertPage(page: CanvasPageData, version: string): { hasBetaText: boolean } {
  const { displays = [], groupData = {}, layerData = {} } = page
  const groups: GroupMap = {}
  let hasBetaText = false
  for (const display of displays) {
    if (convertDisplay(display, version)) hasBetaText = true
    const { groupTag } = display
    if (isGroupTag(groupTag))
      groups[groupTag] = { ...newGroupRecord(groupTag), ...(groupData[groupTag] as Partial<GroupRecord>) }
  }
  page.groupData = groups
  for (const layer of Object.values(layerData)) layer.visible ??= true
  return { hasBetaText }
}

/** Brings pages of any version into today's form, once each, and finds out what their texts need. */
export function upgradeProjectCanvases(
  pages: readonly CanvasPageData[],
  fonts: Pick<FontManager, 'getFont'>,
  version = '',
): ProjectFonts {
  const findings = {
    hasBetaText: false,
    supportTextToPath: true,
    lossFonts: new Set<string>(),
    lossFontTextInfos: [] as { canvasId: string; text: DisplayJSON }[],
  }
  for (const page of pages) {
    const known = converted.get(page) ?? convertPage(page, version)
    converted.set(page, known)
    findings.hasBetaText ||= known.hasBetaText
    for (const text of page.displays ?? []) {
      if (text.type !== 'TEXT' || !text.style) continue
      findings.supportTextToPath &&= detectSupportTextToPath(text)
      if (fonts.getFont(fontAttrsOfStyle(text.style))) continue
      findings.lossFonts.add(text.style.fontFamily)
      findings.lossFontTextInfos.push({ canvasId: page.id, text })
    }
  }
  return findings
}
