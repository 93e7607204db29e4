import { drawing } from '@lathmere/framework'

const DARK = '#383c49'
const RAIL = '#5b6072'
const LIGHT = '#c9ced9'
const BEAM = '#5ab0ff'
const SIGN = '#2fbf5b'

/** The extender from the front: its rail, its feet and the plate that carries the material. */
const extender = (plateAt: number) => `<path d="M30 186h260" stroke="${RAIL}" stroke-width="16"/>
  <path d="M44 199v7M276 199v7" stroke="${DARK}" stroke-width="12"/>
  <path d="M${plateAt - 34} 172h68" stroke="${LIGHT}" stroke-width="8"/>`

/** The machine on its two feet, over the rail. */
const machine = (
  y = 0,
) => `<g transform="translate(0 ${y})"><path d="M106 164v-40M214 164v-40" stroke="${DARK}" stroke-width="14"/>
  <rect x="92" y="52" width="136" height="78" rx="12" fill="${DARK}" stroke="${RAIL}" stroke-width="3"/>
  <path d="M108 70h104" stroke="${RAIL}" stroke-width="4"/><circle cx="206" cy="112" r="5" fill="${BEAM}"/>
  <path d="M146 130h28l-5 11h-18z" fill="${LIGHT}"/></g>`

const arrow = (path: string) => `<path d="${path}" stroke="${SIGN}" stroke-width="6"/>`
const screw = (x: number) => `<path d="M${x - 8} 156h16M${x} 156v14" stroke="#f5c518" stroke-width="6"/>`
const picture = (shapes: string) => drawing(320, 220, shapes)

/** The machine is put on the extender, fixed, lined up, and ready. */
export const EXTENDER_PICTURES = {
  align: picture(`${extender(160)}${machine(-34)}
    <path d="M106 140v38M214 140v38" stroke="${LIGHT}" stroke-width="3" stroke-dasharray="2 8"/>
    ${arrow('M54 92v46M40 126l14 14 14-14')}${arrow('M266 92v46M252 126l14 14 14-14')}`),
  fix: picture(`${extender(160)}${machine()}${screw(106)}${screw(214)}
    ${arrow('M66 132a24 24 0 1 0-4 32M68 116v17H51')}${arrow('M254 132a24 24 0 1 1 4 32M252 116v17h17')}`),
  // Seen from above, the projected line is to lie along the rail.
  lineUp: picture(`<rect x="26" y="62" width="268" height="96" rx="14" fill="${RAIL}"/>
    <path d="M42 84h236M42 136h236" stroke="${DARK}" stroke-width="4"/>
    <g transform="rotate(-8 160 110)"><rect x="104" y="34" width="112" height="152" rx="12" fill="${DARK}" opacity=".9"/>
    <path d="M60 110h200M60 98v24M260 98v24" stroke="${BEAM}" stroke-width="5"/></g>
    ${arrow('M226 34a92 92 0 0 1 30 26M258 42v19h-19')}${arrow('M94 186a92 92 0 0 1-30-26M62 178v-19h19')}`),
  ready: picture(`${extender(232)}${machine()}
    ${arrow('M66 152H40M52 140l-13 12 13 12')}${arrow('M254 152h26M268 140l13 12-13 12')}
    <circle cx="246" cy="50" r="24" fill="${SIGN}"/><path d="M235 51l8 8 15-17" stroke="#fff" stroke-width="6"/>`),
}
