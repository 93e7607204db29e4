import { drawing } from '@/extension-framework'

const SIZE = [320, 200] as const

const bed = `<rect x="52" y="20" width="216" height="160" rx="6" fill="#c9ced9" stroke="#4a4e5b" stroke-width="9"/>`
const cardboard = `<rect x="80" y="36" width="160" height="128" rx="4" fill="#d9b68c"/>`
const cross = (x: number, y: number) => `<path d="M${x - 7} ${y}h14M${x} ${y - 7}v14"/>`
const marks = `<g stroke="#4a2f1b" stroke-width="3">${cross(104, 58) + cross(216, 58) + cross(104, 142) + cross(216, 142)}</g>`

/** The bed from above: the head drives into its corner. */
export const clearBed = drawing(
  ...SIZE,
  `${bed}<rect x="58" y="26" width="34" height="42" rx="6" fill="#12a5a0"/>
  <rect x="150" y="84" width="34" height="42" rx="6" stroke="#4a4e5b" stroke-width="3" stroke-dasharray="2 7"/>
  <path d="M142 90L106 66M108 80l-4-15 16-2" stroke="#3d7bff" stroke-width="5"/>`,
)

export const burnMarks = drawing(...SIZE, bed + cardboard + marks)

export const letFinish = drawing(
  ...SIZE,
  `${bed}${cardboard}${marks}<circle cx="160" cy="100" r="26" fill="#f4f6fa"/>
  <path d="M160 84v17l11 8" stroke="#2b2e37" stroke-width="5"/>`,
)

/** The phone is led over the marks. */
export const filmMarks = drawing(
  ...SIZE,
  `${bed}${cardboard}${marks}<g>
    <animateTransform attributeName="transform" type="translate" values="-44 -14;44 -14;44 22;-44 22;-44 -14" dur="6s" repeatCount="indefinite"/>
    <rect x="118" y="66" width="84" height="58" rx="8" fill="#2b2e37" opacity=".9"/>
    <rect x="126" y="72" width="68" height="46" rx="3" fill="#5ab0ff" opacity=".55"/>
    <circle cx="186" cy="80" r="4" fill="#f0373a"/>
  </g>`,
)
