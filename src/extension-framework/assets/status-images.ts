/*
 * Composes small SVG drawings from shared shape fragments and turns them into data URIs, so each
 * picture is a plain string that can stand wherever an image address is expected. Fragments are
 * strings of markup on one 200 by 200 canvas; a picture lists them from back to front. All of it
 * is built once, when the module loads, so a fragment must be defined above the ones that use it.
 */
import { drawing } from '../look/drawing'

const GREY = '#c9ced9'
const LINE = '#8a8c97'
const DARK = '#2b2e37'
const BLUE = '#5ab0ff'
const RED = '#f25050'

/**
 * The encoding is needed because a bare # in a colour would start a URL fragment and cut the image
 * short. The root sets no fill and no stroke colour, so a shape that names neither stays
 * invisible.
 */
const picture = (...shapes: string[]) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200" width="200" height="200" fill="none" stroke-width="6" stroke-linecap="round" stroke-linejoin="round">${shapes.join('')}</svg>`)}`

/**
 * Turns about 100,100, the centre of the fan's hub; 0, 120 and 240 degrees give three even blades.
 */
const blade = (angle: number) =>
  `<path d="M100 100c-9-14-2-30 11-31 6 11 2 25-11 31z" fill="${GREY}" transform="rotate(${angle} 100 100)"/>`
/**
 * The duct is drawn first, from x 8 to 192; the housing then covers 26 to 174, which leaves a stub
 * on either side.
 */
const fan = `<path d="M6 76v48M194 76v48M8 100h184" stroke="${LINE}" stroke-width="12"/>
  <rect x="26" y="52" width="148" height="96" rx="18" fill="${GREY}"/><circle cx="100" cy="100" r="38" fill="${DARK}"/>
  ${[0, 120, 240].map(blade).join('')}`
const purifier = `<path d="M66 172v12M134 172v12" stroke="${LINE}" stroke-width="12"/>
  <rect x="50" y="18" width="100" height="156" rx="16" fill="${GREY}"/>
  <path d="M70 44h60M70 60h60M70 76h60" stroke="${LINE}"/><circle cx="100" cy="128" r="17" fill="${DARK}"/>`
/**
 * Fits the purifier only: the opening starts at its left edge, x 50.
 */
const openDoor = `<path d="M50 96h74v70H50z" fill="${DARK}"/><path d="M124 96l44 18v70l-44-18z" fill="${LINE}"/>`
const filter = `<rect x="34" y="44" width="132" height="112" rx="12" fill="${GREY}"/>
  <path d="M52 62v76M68 62v76M84 62v76M100 62v76M116 62v76M132 62v76M148 62v76" stroke="${LINE}"/>`
const dongle = `<path d="M80 66V34h40v32" stroke="${LINE}" stroke-width="8"/>
  <rect x="66" y="64" width="68" height="106" rx="14" fill="#55596a"/><path d="M86 104l28 26-14 13V91l14 13-28 26" stroke="${BLUE}"/>`
/**
 * Goes last in a picture to lie on top. The stroke of length 1 becomes the dot through the round
 * caps.
 */
const fault = `<circle cx="158" cy="158" r="30" fill="${RED}"/><path d="M158 143v17M158 172v1" stroke="#fff" stroke-width="7"/>`
const unplugged = `<circle cx="158" cy="158" r="30" fill="${RED}"/><path d="M147 147l22 22M169 147l-22 22" stroke="#fff" stroke-width="7"/>`
const measuring = `<rect x="66" y="14" width="68" height="70" rx="12" fill="${BLUE}"/><path d="M88 84h24l-6 12H94z" fill="${LINE}"/>
  <path d="M20 172h160" stroke="${LINE}" stroke-width="16"/>
  <path d="M154 100v56M144 110l10-10 10 10M144 146l10 10 10-10" stroke="${RED}"/>`

const pictures = {
  ductedFan: picture(fan),
  largePurifier: picture(purifier),
  accessoryEmpty: picture(`<g opacity=".45">${fan}</g>`),
  abnormalFilter: picture(filter, fault),
  fanError: picture(fan, fault),
  fan_disconnected: picture(fan, unplugged),
  purifier_disconnected: picture(purifier, unplugged),
  dongle_disconnect: picture(dongle, unplugged),
  large_purifier_error: picture(purifier, fault),
  large_purifier_gap_open: picture(purifier, openDoor),
  manualMeasure: picture(measuring),
}

/** Accessories and what can be wrong with them. Machine models ask for some by a name of their own on phones. */
export const STATUS_IMAGES = {
  ...pictures,
  ductedFanPhone: pictures.ductedFan,
  largePurifierPhone: pictures.largePurifier,
  abnormalFilterPhone: pictures.abnormalFilter,
  fanErrorPhone: pictures.fanError,
  purifier_disconnected_phone: pictures.purifier_disconnected,
}

/** The lens under the head, and a swab that wipes it. */
export const CLEAN_LENS = drawing(
  320,
  220,
  `<path d="M96 14h104v86l-22 26h-60l-22-26z" fill="#383c49"/><path d="M112 40h72" stroke="#2f9e8f" stroke-width="12"/>
  <ellipse cx="148" cy="138" rx="34" ry="12" fill="#9cd2ff" stroke="#8a8c97" stroke-width="5"/>
  <path d="M290 206l-94-52" stroke="#c9ced9" stroke-width="9"/><path d="M192 152l-26-14" stroke="#fff" stroke-width="20"/>
  <path d="M92 172a60 22 0 0 0 58 18M104 178l-13-8-7 14" stroke="#2fbf5b" stroke-width="6"/>`,
)
