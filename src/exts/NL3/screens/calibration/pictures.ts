import { drawing, drawMachine } from '@lathmere/framework'
import type { CalibratedHead } from '../../head-records'
import { look } from '../../look'

const DARK = '#2b2e37'
const RAIL = '#4a4e5b'
const METAL = '#c9ced9'
const PAPER = '#f4f6fa'
const WOOD = '#d9b68c'
const RED = '#f0373a'
const GREEN = '#2fbf5b'
const BURNT = '#4a2f1b'

/** A picture as high as the machine beside its button: the text below stays where it is. */
const picture = (...shapes: string[]) => drawing(320, 256, `<g transform="translate(0 28)">${shapes.join('')}</g>`)

/** The baseplate from above, and what lies in its middle. */
const plate = `<rect x="46" y="14" width="228" height="172" rx="8" fill="${METAL}" stroke="${RAIL}" stroke-width="9"/>`
const sheets = [
  `<rect x="92" y="46" width="136" height="108" rx="3" fill="${PAPER}"/>`,
  `<rect x="92" y="46" width="136" height="108" rx="3" fill="${WOOD}"/>
  <path d="M100 70c40 8 80-8 120 0M100 100c40-8 80 8 120 0M100 130c40 8 80-8 120 0" stroke="#c39a6b" stroke-width="3"/>`,
]
const cross = (x: number, y: number, arm: number, colour: string, width: number) =>
  `<path d="M${x - arm} ${y}h${2 * arm}M${x} ${y - arm}v${2 * arm}" stroke="${colour}" stroke-width="${width}"/>`

const laser = `<rect x="-26" y="-66" width="52" height="62" rx="8" fill="${look.accent}"/>
  <rect x="-18" y="-58" width="36" height="20" rx="4" fill="${DARK}" opacity=".55"/><path d="M-9-4h18l-5 9h-8z" fill="${DARK}"/>`
const printer = `<rect x="-30" y="-66" width="60" height="62" rx="8" fill="#3d7bff"/>
  <path d="M-18-52h6v26h-6zM-5-52h6v26h-6zM8-52h6v26H8z" fill="#fff" opacity=".7"/><path d="M-20-4h40v7h-40z" fill="${DARK}"/>`
const HEADS: Readonly<Record<CalibratedHead, string>> = { laser, printer }
const head = (kind: CalibratedHead, x: number, y: number, scale = 1) =>
  `<g transform="translate(${x} ${y}) scale(${scale})">${HEADS[kind]}</g>`

/** Paper, wood, the head, a prism and the baseplate. */
const materials = (kind: CalibratedHead) =>
  picture(
    `<rect x="20" y="22" width="76" height="58" rx="3" fill="${PAPER}" stroke="${METAL}" stroke-width="2"/>`,
    `<rect x="122" y="22" width="76" height="58" rx="3" fill="${WOOD}"/><path d="M130 42c20 6 40-6 60 0M130 60c20-6 40 6 60 0" stroke="#c39a6b" stroke-width="3"/>`,
    head(kind, 262, 82, 0.9),
    `<path d="M38 176l38-62 38 62z" fill="#8a8c97"/><path d="M76 114l22-10 38 62-22 10z" fill="#6d7080"/>`,
    `<rect x="164" y="112" width="130" height="64" rx="6" fill="${METAL}" stroke="${RAIL}" stroke-width="6"/>`,
  )

const TICK = `<circle cx="160" cy="100" r="62" fill="${GREEN}"/><path d="M130 102l22 22 40-46" stroke="#fff" stroke-width="14"/>`
const FAULT = `<circle cx="160" cy="100" r="62" fill="${RED}"/><path d="M160 66v42M160 132v1" stroke="#fff" stroke-width="14"/>`

/** The pictures for each head and each of its materials. */
export const CALIBRATION_PICTURES = {
  head: (kind: CalibratedHead) => picture(plate, head(kind, 160, 130, 1.3)),
  materials,
  laying: (mark: number) => picture(plate, sheets[mark]),
  measuring: (kind: CalibratedHead, mark: number) =>
    picture(
      `<path d="M40 168h240" stroke="${RAIL}" stroke-width="16"/><path d="M96 154h128" stroke="${mark ? WOOD : PAPER}" stroke-width="${mark ? 12 : 6}"/>`,
      head(kind, 160, 84),
      `<path d="M208 92v46M198 102l10-10 10 10M198 128l10 10 10-10" stroke="${RED}" stroke-width="5"/>`,
    ),
  atButton: drawMachine(look, 'button'),
  working: (kind: CalibratedHead, mark: number) =>
    picture(plate, sheets[mark], cross(160, 100, 30, BURNT, 4), head(kind, 190, 98, 0.8)),
  /** The red cross is on its way to the mark. */
  finding: (mark: number) =>
    picture(
      plate,
      sheets[mark],
      cross(160, 100, 34, BURNT, 5),
      `<g><animateTransform attributeName="transform" type="translate" values="34 22;0 0;0 0" dur="3s" repeatCount="indefinite"/>${cross(160, 100, 16, RED, 3)}</g>`,
    ),
  done: picture(TICK),
  failed: picture(FAULT),
}
