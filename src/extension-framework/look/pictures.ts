import type { LightColors } from './device-card'

const LIGHTS = {
  white: '#f4f6fa',
  yellow: '#f5c518',
  green: '#2fbf5b',
  purple: '#a55bff',
  blue: '#3d7bff',
  blue_white: '#9cd2ff',
}

/** Features by which a model is drawn. */
export interface MachineLook {
  /** The text on its front. */
  readonly label: string
  /** Colour of its head. */
  readonly accent: string
  /** Whether it works under a lid; without one it is a frame over its bed. */
  readonly hasLid?: boolean
  readonly lights: LightColors
}

/** Scenes in which the machine is drawn. */
export type PictureScene = 'plain' | 'beam' | 'button' | 'network' | 'success' | 'home'

const DARK = '#2b2e37'
const RAIL = '#4a4e5b'
const GREEN = LIGHTS.green
const WHITE = LIGHTS.white

const pulse = (attribute: string, values: string) =>
  `<animate attributeName="${attribute}" values="${values}" dur="1.6s" repeatCount="indefinite"/>`

const SCENES: Record<PictureScene, string> = {
  plain: '',
  beam: '<ellipse cx="150" cy="158" rx="13" ry="5" fill="#5ab0ff"/><path d="M150 134v24" stroke="#5ab0ff" stroke-width="3"/>',
  button: `<g fill="none" stroke="${WHITE}" stroke-width="4"><circle cx="258" cy="205" r="14">${pulse('r', '11;26')}${pulse('opacity', '1;0')}</circle></g>
    <path d="M268 216l30 30" stroke="#e6c3a5" stroke-width="17" stroke-linecap="round"/>`,
  network: `<g fill="none" stroke="#5ab0ff" stroke-width="7" stroke-linecap="round"><path d="M134 34a23 23 0 0 1 32 0M120 18a43 43 0 0 1 60 0"/></g>
    <circle cx="150" cy="48" r="6" fill="#5ab0ff"/>`,
  success: `<circle cx="262" cy="46" r="27" fill="${GREEN}"/>
    <path d="M249 47l9 9 17-19" fill="none" stroke="${WHITE}" stroke-width="7" stroke-linecap="round" stroke-linejoin="round"/>`,
  home: `<g fill="none" stroke="${GREEN}" stroke-width="6" stroke-linecap="round" stroke-linejoin="round">
    <path d="M122 94L94 74" stroke-dasharray="1 11"/><path d="M104 70H90v13"/></g>`,
}

const FRAME = `<path d="M72 66H228L266 204H34Z" fill="#c9ced9"/>
  <path d="M72 66H228L266 204H34Z" fill="none" stroke="${RAIL}" stroke-width="16" stroke-linejoin="round"/>
  <path d="M28 204H272" stroke="${DARK}" stroke-width="26" stroke-linecap="round"/>
  <path d="M28 222v7M272 222v7M72 56v-6M228 56v-6" stroke="${DARK}" stroke-width="12" stroke-linecap="round"/>`
const BOX = `<path d="M62 58H238L272 180V218H28V180Z" fill="${DARK}" stroke="${DARK}" stroke-width="14" stroke-linejoin="round"/>
  <path d="M74 68H226L250 170H50Z" fill="#c9ced9"/>
  <path d="M22 184H278" stroke="${RAIL}" stroke-width="4"/>
  <path d="M44 227v6M256 227v6" stroke="${RAIL}" stroke-width="12" stroke-linecap="round"/>`
/** Light falls on the window of the lid. */
const LID = `<path d="M74 68H226L250 170H50Z" fill="#6fa8dc" opacity=".22"/>
  <path d="M92 74L72 160M112 74L96 132" stroke="#fff" stroke-width="7" stroke-linecap="round" opacity=".45"/>`

/** Draws the machine: the beam that crosses its bed, and the head on the beam. */
export function drawMachine({ label, accent, hasLid, lights }: MachineLook, scene: PictureScene = 'plain'): string {
  const light = LIGHTS[lights[Number(scene === 'success' || scene === 'beam')]]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 240" width="300" height="240">
    ${hasLid ? BOX : FRAME}
    <path d="M${hasLid ? 72 : 60} 110H${hasLid ? 228 : 240}" stroke="${DARK}" stroke-width="18" stroke-linecap="round"/>
    <path d="M72 106H228" stroke="${RAIL}" stroke-width="4" stroke-linecap="round"/>
    <rect x="128" y="78" width="44" height="58" rx="8" fill="${accent}"/>
    <rect x="134" y="84" width="32" height="20" rx="4" fill="${DARK}" opacity=".55"/>
    <path d="M142 136h16l-4 9h-8z" fill="${DARK}"/>
    ${hasLid ? LID : ''}
    <text x="42" y="210" font-family="sans-serif" font-size="17" font-weight="700" fill="${WHITE}">${label}</text>
    <circle cx="258" cy="205" r="7" fill="${light}"/>
    ${SCENES[scene]}</svg>`
  return `data:image/svg+xml,${encodeURIComponent(svg.replace(/\n\s*/g, ''))}`
}

/**
 * The pictures of a model's record: by itself, as it waits for its button, as it frames, and as its head drives home.
 */
export const machinePictures = (look: MachineLook) => ({
  cover: drawMachine(look),
  ready: drawMachine(look, 'button'),
  framing: drawMachine(look, 'beam'),
  home: drawMachine(look, 'home'),
})
