import { translate } from './services'

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

export const escapeMarkup = (text: string): string => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign])

/** A translation that is shown as markup: names and other values in it stay plain text. */
export const translateMarkup = (key?: string | null, values: Record<string, unknown> = {}): string =>
  translate(
    key,
    Object.fromEntries(
      Object.entries(values).map(([name, value]) => [name, typeof value === 'string' ? escapeMarkup(value) : value]),
    ),
  )
