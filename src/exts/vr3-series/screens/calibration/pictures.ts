import { drawing, drawMachine } from '@lathmere/framework'
import { vr3Look } from '../../traits'

const DARK = '#383c49'
const RAIL = '#5b6072'
const LIGHT = '#c9ced9'
const METAL = '#9aa1b3'
const SIGN = '#2fbf5b'
export const LIGHT_COLORS = { blue: '#1668dc', red: '#d93a3f' }

const picture = (shapes: string) => drawing(320, 220, shapes)
const arrow = (path: string) => `<path d="${path}" stroke="${SIGN}" stroke-width="6"/>`

const PLATE = `<rect x="50" y="14" width="220" height="192" rx="12" fill="${RAIL}"/>
  <path d="M78 40h.1M160 40h.1M242 40h.1M78 110h.1M242 110h.1M78 180h.1M160 180h.1M242 180h.1" stroke="${DARK}" stroke-width="10"/>`
const spot = (x: number, y: number, source: keyof typeof LIGHT_COLORS, r = 8) =>
  `<circle cx="${x}" cy="${y}" r="${r * 2}" fill="${LIGHT_COLORS[source]}" opacity=".35"/>
  <circle cx="${x}" cy="${y}" r="${r}" fill="${LIGHT_COLORS[source]}"/>`

/** The infrared emitter at the head: a screw holds it at the left, a hole at the right moves it. */
const EMITTER = `<rect x="70" y="20" width="180" height="104" rx="12" fill="${DARK}" stroke="${RAIL}" stroke-width="4"/>
  <path d="M142 124h36l-6 14h-24z" fill="${LIGHT}"/><rect x="134" y="36" width="52" height="66" rx="8" fill="${LIGHT_COLORS.red}"/>
  <circle cx="102" cy="72" r="12" fill="${METAL}"/><path d="M102 66l5 3v6l-5 3-5-3v-6z" fill="${DARK}"/>
  <circle cx="218" cy="72" r="8" fill="#15171d" stroke="${METAL}" stroke-width="3"/>`
const screwdriver = (x: number, turn: number) =>
  `<g transform="translate(${x} 72) rotate(${turn})"><path d="M0 4v62" stroke="${METAL}" stroke-width="8"/>
  <path d="M0 76v44" stroke="#f5c518" stroke-width="20"/></g>`
const key = (x: number) => `<g transform="translate(${x} 110)" stroke="#f5c518" stroke-width="10">
  <circle cx="34" r="18"/><path d="M16 0h-46M-30 0v14M-14 0v12"/></g>`

/** A grid with lines every half millimetre, and a cross half a millimetre below its middle. */
const LINES = [-2, -1.5, -1, -0.5, 0, 0.5, 1, 1.5, 2]
const EXAMPLE = `<rect width="320" height="220" rx="12" fill="#fff"/><g transform="translate(160 110) scale(45)">
  <path d="${LINES.map((place) => `M${place}-2v4M-2 ${place}h4`).join('')}" stroke="${LIGHT_COLORS.blue}" stroke-width=".02"/>
  <path d="M0-2v4M-2 0h4" stroke="${LIGHT_COLORS.blue}" stroke-width=".06"/>
  <path d="M-1 .5h2M0-.5v2" stroke="#111" stroke-width=".12"/>
  <g fill="${LIGHT_COLORS.blue}" font-size=".36" font-family="sans-serif">
  <text x="2.1" y=".12">0</text><text x="2.1" y="1.12">-1</text><text x="2.1" y="-.88">1</text></g></g>`

/** Pictures of the steps. */
export const CALIBRATION_PICTURES = {
  paper: picture(`${PLATE}<rect x="112" y="62" width="96" height="96" fill="${LIGHT}"/>
    <path d="M104 70l16-16M200 54l16 16M104 150l16 16M200 166l16-16" stroke="#f5c518" stroke-width="10" opacity=".9"/>`),
  engrave: drawMachine(vr3Look('VR3'), 'button'),
  spots: picture(`<rect x="16" y="40" width="136" height="140" rx="12" fill="${RAIL}"/>
    <rect x="168" y="40" width="136" height="140" rx="12" fill="${RAIL}"/>
    ${spot(66, 96, 'blue')}${spot(102, 96, 'red')}${spot(236, 96, 'blue', 10)}${spot(236, 96, 'red', 5)}
    <path d="M74 140l20 20M94 140l-20 20" stroke="${LIGHT_COLORS.red}" stroke-width="6"/>
    <path d="M224 150l9 9 16-18" stroke="${SIGN}" stroke-width="6"/>`),
  key: picture(`<rect x="24" y="36" width="150" height="148" rx="14" fill="${DARK}" stroke="${RAIL}" stroke-width="4"/>
    <circle cx="130" cy="110" r="20" fill="${RAIL}"/><path d="M118 110h24" stroke="#15171d" stroke-width="8"/>
    ${key(212)}${arrow('M196 62h64M246 48l14 14-14 14')}`),
  loosen: picture(`${EMITTER}${screwdriver(102, 20)}${arrow('M32 96a34 34 0 0 0 22 40M30 118l2-23 21 9')}`),
  align: picture(`${EMITTER}${screwdriver(218, -20)}
    ${spot(128, 186, 'blue', 7)}${spot(176, 186, 'red', 7)}${arrow('M162 162h-24M146 154l-9 8 9 8')}`),
  example: picture(EXAMPLE),
  fix: picture(`${EMITTER}${screwdriver(102, 20)}${arrow('M54 96a34 34 0 0 0-22 40M56 118l-2-23-21 9')}
    <g transform="translate(150 108) scale(.6)">${key(120)}</g>`),
}
