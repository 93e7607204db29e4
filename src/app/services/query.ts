/** The values of the page's address as they stand there, not decoded; a name may have several. */
export class LocationQuery {
  private readonly lists: string[][] = []
  private readonly names = new Map<string, string[]>()

  constructor(search = location.search) {
    for (const item of search.replace(/^\?/, '').split('&')) if (item) this.add(item)
  }

  /** The first value, by name or by the number of the name. */
  param = (name: string | number): string | undefined => this.paramValues(name)?.[0]

  paramValues = (name: string | number): string[] | undefined =>
    typeof name === 'number' ? this.lists[name] : this.names.get(name)

  hasParam = (name: unknown): boolean => typeof name === 'string' && this.names.has(name)

  paramMap = (): Record<string, string[]> => Object.fromEntries(this.names)

  private add(item: string): void {
    const [name, value] = item.split('=')
    const known = this.names.get(name)
    if (value && !name) return
    if (value && known) return void known.push(value)
    const list = [value ?? '']
    this.lists.push(list)
    this.names.set(name, list)
  }
}

export const parseLocationQuery = (): LocationQuery => new LocationQuery()
