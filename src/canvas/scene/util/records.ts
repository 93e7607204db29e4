/** Whether a record has any of the keys. */
export const hasAnyKey = (record: object, keys: readonly string[]): boolean => keys.some((key) => key in record)

const INHERITED_KEYS = [
  'isFill',
  'lockRatio',
  'isClosePath',
  'zOrder',
  'groupTag',
  'layerTag',
  'layerColor',
  'visible',
] as const

type InheritedKey = (typeof INHERITED_KEYS)[number]

/** Attributes that a path made from a display takes over from it. */
export function pickInheritedAttributes<T extends object>(display: T): Pick<T, InheritedKey & keyof T> {
  const picked = INHERITED_KEYS.filter((key) => key in display).map((key) => [key, display[key as keyof T]])
  return Object.fromEntries(picked)
}
