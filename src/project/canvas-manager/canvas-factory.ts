/*
 * Builds the one drawing canvas from fixed looks and the user's settings, attaches it to a page
 * element and keeps it in step with later changes of settings. createCanvas first sets values that
 * belong to whole modules rather than to a canvas, then constructs the canvas and registers the
 * editing tools on it. bindCanvas adds rulers and guide lines and starts drawing, either at once
 * or later, when an element exists. Settings are read when they are needed, and three of them are
 * also watched.
 */
import { watch } from 'vue'
import { services } from '@/app/services'
import { updateDisplayConfig } from '@/canvas/core/actions/attributes'
import { DCanvas } from '@/canvas/core/d-canvas'
import type { CanvasOptions } from '@/canvas/core/options'
import { GuideLinePlugin } from '@/canvas/core/plugins/guide-line'
import { RulerPlugin } from '@/canvas/core/plugins/ruler'
import type { HandleStyle } from '@/canvas/core/transformer/handle'
import { VIEWPORT_ALIGN } from '@/canvas/core/viewport/placement'
import { BitmapLimits } from '@/canvas/scene/image/convert'
import { DEFAULT_TEXT_STYLE } from '@/canvas/scene/text/style'
import { registerTextEditing } from '@/canvas/tools/text'
import { registerMaskEditing } from '@/canvas/tools/mask'
import { registerVectorEditing } from '@/canvas/tools/vector'
import { GRAPHICS_CURVES_QUALITY, setCurveSegmentation } from '@/geometry'
import { DEFAULT_LAYER_COLOR } from './layer-colors'

const ACCENT = 0x009388
/**
 * Shared by the viewport's outline, its grid and the rulers' figures, so a change here alters them
 * together.
 */
const LINES = 0x747a7a
const LARGEST_PICTURE = 4096
/** Small to be seen, large to be touched; the sides would only be in the way of the corners. */
const GRIPS: Partial<HandleStyle> = {
  shape: 'circle',
  outlineColor: ACCENT,
  outlineThickness: 1.5,
  radius: 14,
  hitAreaPadding: 10,
  minSize: Infinity,
  minSpan: 64,
  keepHandles: ['topLeft', 'topRight', 'bottomLeft', 'bottomRight', 'rotator'],
}
/** Distance from a text's middle to the knob beside it that bends it (mm). */
const CURVE_HANDLE_OFFSET = 46

/** Placement of the library's shapes and of codes on the page; sizes in millimetres. */
export const INSERT_CONFIG = {
  offsetX: 'center',
  offsetY: 'center',
  parseColor: false,
  fitSize: { width: 40 },
} as const
/**
 * Unlike INSERT_CONFIG, which names a fixed width of 40, this asks for a size relative to the
 * viewport.
 */
export const IMPORT_CONFIG = {
  offsetX: 'center',
  offsetY: 'center',
  fitToViewPort: true,
  fitViewportRatio: 0.8,
} as const
export const QR_CODE_SIZE = { width: 30, height: 30 }
export const BAR_CODE_SIZE = { width: 80, height: 24 }

const MIN_SEGMENTS = {
  [GRAPHICS_CURVES_QUALITY.BEST]: 50,
  [GRAPHICS_CURVES_QUALITY.HIGH]: 30,
  [GRAPHICS_CURVES_QUALITY.MEDIUM]: 20,
}

/**
 * The result holds for all curves that use the geometry module, not for one canvas. A quality
 * without an entry in the table gets 30 segments at least, the same as HIGH.
 */
function applyCurveQuality(quality: keyof typeof MIN_SEGMENTS): void {
  setCurveSegmentation({ maxLength: 10, minSegments: MIN_SEGMENTS[quality] ?? 30, maxSegments: 2048 })
}

function canvasOptions(): CanvasOptions {
  // Read once, while the canvas is being built; followSettings does not watch this setting.
  const { value: isPrecise } = services.settingManager.accurate_hit_area
  return {
    appConfig: { width: 800, height: 600, backgroundColor: 0xe3e4e4 },
    viewportConfig: {
      worldWidth: 400,
      worldHeight: 300,
      outlineColor: LINES,
      outlineAlpha: 0.3,
      fitOffsetRatio: 0,
      maxScale: 50,
      grid: { lineColor: LINES, lineAlpha: 0.12, lineColor2: LINES, lineAlpha2: 0.3 },
      align: VIEWPORT_ALIGN.TOP_LEFT,
      offsetX: 20,
      offsetY: 20,
      offsetBottom: 25,
    },
    rubberBandConfig: { fillColor: 0x00c715, fillAlpha: 0.16 },
    displayConfig: { hoverColor: 0x2dff00, enableFill: true },
    hitAreaConfig: { enabled: isPrecise },
    transformerConfig: {
      boundingBoxes: 'all',
      wireframeStyle: { color: ACCENT, thickness: 1 },
      handleModes: {
        custom: { handleStyle: GRIPS },
      },
    },
  }
}

/** The canvas that the editor shows; until then it lies in a hidden corner of the document. */
export function createCanvas(element: HTMLElement | undefined): DCanvas {
  BitmapLimits.maxSize = LARGEST_PICTURE
  DEFAULT_TEXT_STYLE.curveX = CURVE_HANDLE_OFFSET
  applyCurveQuality(services.settingManager.quality.value)
  const canvas = new DCanvas(canvasOptions())
  // A starting value only: showing a page sets that page's own layer instead.
  const layer = { layerTag: DEFAULT_LAYER_COLOR, layerColor: DEFAULT_LAYER_COLOR }
  updateDisplayConfig(canvas, { ...layer, visible: true, updateCanvasDisplay: false })
  registerTextEditing(canvas)
  registerVectorEditing(canvas)
  registerMaskEditing(canvas)
  if (element) bindCanvas(canvas, element)
  else {
    // The view is in the document but not seen. When bindCanvas appends it to an element later,
    // the DOM moves the node there, and this holder stays behind empty.
    const holder = document.createElement('div')
    holder.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: hidden; visibility: hidden'
    holder.append(canvas.view)
    document.body.append(holder)
  }
  followSettings(canvas)
  return canvas
}

/**
 * The setting's scale is turned round: a scale of 0.5 gives 2 pixels per unit, so scale must not
 * be 0.
 */
const unitOptions = () => {
  const { current, scale, fractionDigits } = services.settingManager.unit.value
  return { unit: current, pixelPerUnit: 1 / scale, fractionDigits }
}

/** Shows a canvas in an element, with rulers and guide lines. */
export function bindCanvas(canvas: DCanvas, element: HTMLElement): void {
  // The rulers start with this size, so the element should already be laid out in the document; a
  // detached one measures 0 by 0.
  const { width, height } = element.getBoundingClientRect()
  const unit = unitOptions()
  const colours = { backgroundColor: 0xf1f1f1, scaleColor: 0xd5d7d7, borderColor: 0xd5d7d7, fontColor: LINES }
  const positions = ['TOP' as const, 'LEFT' as const]
  canvas.plugins.register(
    new RulerPlugin({ width, height }, { positions, pixelPerUnit: unit.pixelPerUnit, ...colours }),
  )
  canvas.plugins.register(new GuideLinePlugin({ ...unit, enableAdsorb: services.settingManager.enable_snapping.value }))
  element.append(canvas.view)
  canvas.app.followSize(element)
  canvas.app.start()
  canvas.app.render()
}

/** Has the canvas follow the settings for as long as the application runs: there is only one. */
function followSettings(canvas: DCanvas): void {
  const { unit, enable_snapping, quality } = services.settingManager
  // Vue runs these callbacks on a change, not at once. Before bindCanvas has registered the
  // plugins, find yields nothing and the update is skipped; no change is lost, as bindCanvas reads
  // the current settings itself.
  watch(unit, () => {
    const options = unitOptions()
    canvas.plugins.find('guideLine')?.updateConfig?.(options)
    canvas.plugins.find('ruler')?.updateConfig?.({ pixelPerUnit: options.pixelPerUnit })
  })
  watch(enable_snapping, (enableAdsorb) => canvas.plugins.find('guideLine')?.updateConfig?.({ enableAdsorb }))
  watch(quality, applyCurveQuality)
}
