import { ACCESSORY_FIRMWARE_ID as ID } from '@/common/accessory-boards'

const DARK = '#4a4e5b'
const STEEL = '#c9ced9'
const GREEN = '#28be44'

const box = (x: number, y: number, width: number, height: number, fill = DARK) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="8" fill="${fill}"/>`
const hose = (path: string) => `<path d="${path}" stroke="${STEEL}" stroke-width="7"/>`
const light = (x: number, y: number) => `<circle cx="${x}" cy="${y}" r="4" fill="${GREEN}"/>`
const blades = [0, 90, 180, 270]
  .map(
    (turn) => `<path d="M80 60c-4-18 6-30 20-28 2 14-6 24-20 28z" fill="${STEEL}" transform="rotate(${turn} 80 60)"/>`,
  )
  .join('')
const slots = [34, 44, 54, 64].map((y) => `<path d="M60 ${y}h40" stroke="${STEEL}" stroke-width="4"/>`).join('')

const SHAPES: Readonly<Record<string, string>> = {
  [ID.AirPump1]: box(34, 48, 68, 52) + hose('M102 66h18c14 0 14-30 0-30h-8') + light(48, 62),
  [ID.AirPump2]:
    `<rect x="24" y="52" width="100" height="40" rx="20" fill="${DARK}"/>` +
    box(50, 28, 44, 22, STEEL) +
    hose('M124 72h10c12 0 10-36-4-36') +
    `<circle cx="46" cy="98" r="9" fill="${STEEL}"/><circle cx="102" cy="98" r="9" fill="${STEEL}"/>`,
  [ID.ExtinguisherBoxV1_5]:
    box(40, 16, 80, 92) +
    `<path d="M66 50a14 14 0 0 1 28 0v46H66z" fill="#f25050"/><path d="M80 36v-8h16" stroke="${STEEL}" stroke-width="6"/>`,
  [ID.DuctFan]: `<circle cx="80" cy="60" r="48" fill="${DARK}"/>${blades}<circle cx="80" cy="60" r="7" fill="${GREEN}"/>`,
  [ID.BigPurifier]: box(46, 10, 68, 98) + slots + light(80, 90),
}

/** What an accessory looks like, by the id of its firmware package. */
export const pictureOf = (key: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 120" fill="none" stroke-linecap="round">${SHAPES[key]}</svg>`,
  )}`
