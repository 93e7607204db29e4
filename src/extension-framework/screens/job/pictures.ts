import { drawing } from '../../look/drawing'

/** A plug that was pulled out. */
export const DISCONNECTED_PICTURE = drawing(
  211,
  140,
  `<g transform="translate(0 24)"><path d="M12 70h44M155 70h44" stroke="#8a8c97" stroke-width="8"/>
  <path d="M56 46h22v48H56a12 12 0 0 1-12-12V58a12 12 0 0 1 12-12z" fill="#3d7bff"/>
  <path d="M78 58h14M78 82h14" stroke="#c9ced9" stroke-width="7"/>
  <path d="M155 46h-22v48h22a12 12 0 0 0 12-12V58a12 12 0 0 0-12-12z" fill="#55596a"/>
  <path d="M105 30v-12M90 34l-7-9M120 34l7-9" stroke="#ff7c23" stroke-width="6"/></g>`,
)

/** A head that glows over the bed. */
export const HEATING_PICTURE = drawing(
  160,
  160,
  `<rect x="52" y="22" width="56" height="62" rx="12" fill="#ff7c23"/><rect x="62" y="32" width="36" height="20" rx="5" fill="#2b2e37" opacity=".5"/>
  <path d="M70 84h20l-5 12H75z" fill="#2b2e37"/>
  <path d="M58 106c-6 6 6 10 0 17M80 106c-6 6 6 10 0 17M102 106c-6 6 6 10 0 17" stroke="#ff9d57" stroke-width="6"/>
  <path d="M24 140h112" stroke="#8a8c97" stroke-width="8"/>`,
)
