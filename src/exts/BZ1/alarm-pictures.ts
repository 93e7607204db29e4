import { drawing } from '@lathmere/framework'

const GREY = '#c9ced9'
const LINE = '#8a8c97'
const DARK = '#383c49'
const ORANGE = '#ff7c23'
const RED = '#f25050'
const GREEN = '#2fbf5b'

const picture = (...shapes: string[]) => drawing(320, 220, shapes.join(''))

const head = `<path d="M96 18h76v72H96z" fill="${DARK}"/><path d="M118 90h32l-6 12h-20z" fill="${LINE}"/>`
const bed = `<path d="M40 192h240" stroke="${LINE}" stroke-width="10"/>`
const material = `<path d="M150 176h110" stroke="${GREY}" stroke-width="18"/>`
/** Beside the head, its tip at this height. */
const probe = (tip: number, colour = GREY) =>
  `<path d="M176 34h30v44h-30z" fill="${LINE}"/><path d="M191 78v${tip - 78}" stroke="${colour}" stroke-width="8"/>
  <circle cx="191" cy="${tip}" r="7" fill="${colour}"/>`
const cross = (x: number, y: number) =>
  `<circle cx="${x}" cy="${y}" r="24" fill="${RED}"/><path d="M${x - 9} ${y - 9}l18 18M${x + 9} ${y - 9}l-18 18" stroke="#fff" stroke-width="6"/>`
const thermometer = (level: number, colour: string, degrees: number) =>
  `<path d="M222 40a16 16 0 0 1 32 0v86a28 28 0 1 1-32 0z" fill="#fff" stroke="${LINE}" stroke-width="6"/>
  <path d="M238 ${level}v52" stroke="${colour}" stroke-width="14"/><circle cx="238" cy="150" r="17" fill="${colour}"/>
  <text x="134" y="168" fill="${colour}" font-family="sans-serif" font-size="34" font-weight="700" text-anchor="middle">${degrees} °C</text>`

/** Pictures of alarms, by what is wrong. */
export const PICTURES = {
  /** The frame stands on a plate that has to lie within its feet. */
  baseplate: picture(
    `<path d="M62 48h196v116H62z" stroke="${DARK}" stroke-width="14"/><path d="M52 38h30v30H52zM238 38h30v30h-30zM52 144h30v30H52zM238 144h30v30h-30z" fill="${DARK}"/>`,
    `<path d="M92 74h136v64H92z" fill="${GREY}" stroke="${GREEN}" stroke-width="6"/>`,
    `<path d="M146 106l10 10 20-22" stroke="${GREEN}" stroke-width="8"/>`,
  ),
  warm: picture(head, thermometer(96, ORANGE, 38)),
  hot: picture(head, thermometer(52, RED, 40)),
  probeBroken: picture(bed, material, head, probe(104), cross(238, 52)),
  probeMissed: picture(
    bed,
    head,
    probe(150),
    `<path d="M191 164v16" stroke="${RED}" stroke-width="6"/>`,
    cross(238, 150),
  ),
  probeOut: picture(
    bed,
    head,
    probe(166, ORANGE),
    `<path d="M238 160V92m-14 14l14-14 14 14" stroke="${GREEN}" stroke-width="8"/>`,
  ),
}
