export interface SelectOption {
  label: string
  value?: unknown
  disabled?: boolean
  icon?: string
  color?: string
  /** A heading with options of its own. */
  children?: SelectOption[]
  [detail: string]: unknown
}

interface MenuRow {
  option: SelectOption
  isHeading: boolean
}

/** Headings and their options in the order in which the menu shows them. */
export const menuRows = (options: readonly SelectOption[]): MenuRow[] =>
  options.flatMap((option) =>
    option.children
      ? [{ option, isHeading: true }, ...option.children.map((child) => ({ option: child, isHeading: false }))]
      : [{ option, isHeading: false }],
  )

/** The next row that can be chosen, from `from` on in the direction of `step`; `from` itself when there is none. */
export function nextRow(rows: readonly MenuRow[], from: number, step: 1 | -1): number {
  for (let index = from + step; rows[index]; index += step)
    if (!rows[index].isHeading && !rows[index].option.disabled) return index
  return from
}
