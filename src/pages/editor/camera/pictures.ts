import { drawing } from '@/extension-framework'

/** A phone is held level above the bed, and sees all of it. */
export const photoFromAbove = drawing(
  320,
  200,
  `<path d="M92 118H228L264 178H56Z" fill="#c9ced9" stroke="#4a4e5b" stroke-width="9"/>
  <path d="M126 134H172L176 162H122Z" fill="#b98a5e"/>
  <path d="M133 52L60 174M187 52L260 174" stroke="#5ab0ff" stroke-width="2.5" stroke-dasharray="2 8"/>
  <path d="M133 52H187L260 174H60Z" fill="#5ab0ff" opacity=".14"/>
  <path d="M112 20H208L216 44H104Z" fill="#2b2e37" stroke="#8a90a0" stroke-width="5"/>
  <path d="M118 25H202L207 39H113Z" fill="#5ab0ff"/>
  <path d="M126 64H194" stroke="#2fbf5b" stroke-width="4"/><circle cx="160" cy="64" r="6" fill="#2fbf5b"/>`,
)

const PLACES = [
  [102, 56],
  [218, 56],
  [102, 144],
  [218, 144],
]

/** The bed from above. */
const bed = (sticker: (x: number, y: number, number: number) => string) =>
  drawing(
    320,
    200,
    `<rect x="52" y="20" width="216" height="160" rx="6" fill="#c9ced9" stroke="#4a4e5b" stroke-width="9"/>
    <rect x="80" y="38" width="160" height="124" rx="4" fill="#b98a5e"/>${PLACES.map(([x, y], i) => sticker(x, y, i + 1)).join('')}`,
  )

const disc = (x: number, y: number) =>
  `<circle cx="${x}" cy="${y}" r="12" fill="#f4f6fa"/><path d="M${x - 7} ${y}h14M${x} ${y - 7}v14" stroke="#2b2e37" stroke-width="2"/>`

export const placedStickers = bed(disc)

/** The head's red cross stands on the first. */
export const markedStickers = bed(
  (x, y, number) =>
    disc(x, y) +
    (number === 1 ? `<path d="M${x - 26} ${y}h52M${x} ${y - 26}v52" stroke="#f0373a" stroke-width="2.5"/>` : '') +
    `<text x="${x + (x < 160 ? 24 : -24)}" y="${y + (y < 100 ? 28 : -16)}" text-anchor="middle" font-family="sans-serif" font-size="18" font-weight="700" fill="#fff">${number}</text>`,
)
