const BODY = '#4a4e5b'
const STEEL = '#c9ced9'

const HOLDER = `<path d="M58 8h44a8 8 0 0 1 8 8v52H50V16a8 8 0 0 1 8-8z" fill="${BODY}"/><path d="M50 52h60" stroke="#fff" stroke-opacity=".25" stroke-width="4"/>`
const blade = `<path d="M70 68h20v26L80 114 70 94z" fill="${STEEL}"/>`
const disc = `<path d="M74 68h12v18H74z" fill="${STEEL}"/><circle cx="80" cy="98" r="17" fill="${STEEL}"/><circle cx="80" cy="98" r="4" fill="${BODY}"/>`
const pen = (color: string) =>
  `<path d="M68 68h24v22L80 112 68 90z" fill="${color}"/><path d="M76 104l4 10 4-10z" fill="#111"/>`
const brush = (color: string) =>
  `<path d="M70 68h20v16H70z" fill="${STEEL}"/><path d="M70 84h20c0 14-6 18-10 30-4-12-10-16-10-30z" fill="${color}"/>`
const laser = `<path d="M66 68h28l-6 14H72z" fill="${STEEL}"/><path d="M80 82v32" stroke="#3d7bff" stroke-width="5"/>`
const press = `<path d="M76 68h8v14h-8z" fill="${STEEL}"/><path d="M54 82h52v14H54z" fill="#ff7c23"/>`
const ink = (drops: string) => `<path d="M60 68h40v18H60z" fill="#1f6fd6"/>${drops}`
const drops = '<path d="M68 96v4M80 96v8M92 96v4" stroke="#1f6fd6" stroke-width="5" stroke-linecap="round"/>'
const sheet = `<path d="M44 104h72v10H44z" fill="#fff"/><path d="M54 109h52" stroke="#1f6fd6" stroke-width="3" stroke-dasharray="7 4"/>`
/** Paper in the front left corner of the base board. */
const corner = `<path d="M36 120h124V98H58z" fill="#8a8c97"/><path d="M50 117h52l13-15H65z" fill="#fff"/>`
const up = `${drops}<path d="M126 96V64m-9 9l9-9 9 9" stroke="#28be44" stroke-width="5" fill="none" stroke-linecap="round"/>`

/** Drawings of the tools, without their holder, by their names. */
const TOOLS: Record<string, string> = {
  activeDiscKnife: disc,
  activeKnife: blade,
  activeLaser: laser,
  activePress: press,
  activePrinter: ink(drops),
  inkjetCartridge: ink(''),
  passiveBrush: brush('#55575f'),
  passiveBrushBlack: brush('#1a1a1e'),
  passiveBrushBlue: brush('#007aff'),
  passiveBrushGreen: brush('#28be44'),
  passiveBrushRed: brush('#f25050'),
  passiveBrushYellow: brush('#f5c518'),
  passiveBrushCyan: brush('#19c3d6'),
  passiveBrushOrange: brush('#ff7c23'),
  passiveBrushPurple: brush('#8e5bd8'),
  printTest: ink(drops + corner),
  passiveMark: pen('#f5c518'),
  passiveBall: pen('#3d7bff'),
  passiveWater: pen('#19c3d6'),
  passiveOther: pen('#adafb9'),
  passiveInk: pen('#2b2e37'),
  passivMultiFunction: `<path d="M60 68h40v12H60z" fill="${STEEL}"/>${pen('#28be44')}`,
  passiveCut: blade,
  inkDraw: ink(drops + sheet),
  inkHeighten: ink(up),
}

/** A drawing of a tool head, or nothing for an unknown one. */
export function toolPicture(name: string): string | undefined {
  const tool = TOOLS[name]
  if (!tool) return undefined
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 124">${HOLDER}${tool}</svg>`
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}
