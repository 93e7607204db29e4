import { drawing } from '../look/drawing'

const CORNERS = [
  [112, 62],
  [208, 62],
  [208, 140],
]

/** Three corners of a sheet are marked; the head's red cross stands on the last, and a finger on its button. */
export const markedCorners = drawing(
  320,
  200,
  `<rect x="40" y="16" width="240" height="168" rx="6" fill="#c9ced9" stroke="#4a4e5b" stroke-width="9"/>
  <path d="M112 62H208V140H112Z" fill="#b98a5e"/>
  <path d="M112 140V62H208V140" stroke="#28be44" stroke-width="3" stroke-dasharray="2 7"/>
  ${CORNERS.map(([x, y]) => `<circle cx="${x}" cy="${y}" r="6" fill="#28be44"/>`).join('')}
  <rect x="84" y="76" width="56" height="42" rx="6" fill="#2b2e37"/><circle cx="112" cy="97" r="10" fill="#28be44"/>
  <circle cx="112" cy="97" r="15" stroke="#28be44" stroke-opacity=".5" stroke-width="3"/>
  <path d="M92 140h40M112 120v40" stroke="#f0373a" stroke-width="3.5"/>`,
)
