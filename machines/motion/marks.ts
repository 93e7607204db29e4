import { BurnPicture, type CellBox, type PictureTile } from './burn-picture'

/** What the laser leaves; other media are named by whoever brings them. */
export const BEAM = 'beam'

/** All that lies on the bed, a picture for each medium. Read as a whole it shows them laid over each other. */
export class Marks {
  /** Counts the sheets of material that were laid in. */
  sheet = 1
  private readonly changes = { count: 0 }
  private readonly pictures = new Map<string, BurnPicture>([[BEAM, new BurnPicture(this.changes)]])

  /** Rises with every change. */
  get revision(): number {
    return this.changes.count
  }

  /** Names of the media that have marked so far. */
  get media(): string[] {
    return [...this.pictures].filter(([, picture]) => picture.bounds()).map(([medium]) => medium)
  }

  of(medium: string): BurnPicture {
    let picture = this.pictures.get(medium)
    if (!picture) this.pictures.set(medium, (picture = new BurnPicture(this.changes)))
    return picture
  }

  clear(): void {
    for (const picture of this.pictures.values()) picture.clear()
    this.sheet++
  }

  at(x: number, y: number): number {
    return Math.max(...[...this.pictures.values()].map((picture) => picture.at(x, y)))
  }

  bounds(): CellBox | null {
    const boxes = [...this.pictures.values()].map((picture) => picture.bounds()).filter((box) => box !== null)
    if (!boxes.length) return null
    return {
      left: Math.min(...boxes.map(({ left }) => left)),
      top: Math.min(...boxes.map(({ top }) => top)),
      right: Math.max(...boxes.map(({ right }) => right)),
      bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
    }
  }

  read(box: CellBox): Uint8Array {
    return strongest([...this.pictures.values()].map((picture) => picture.read(box)))
  }

  changedSince(revision: number): PictureTile[] {
    const pictures = [...this.pictures.values()]
    const changed = new Map<string, PictureTile>()
    for (const tile of pictures.flatMap((picture) => picture.changedSince(revision)))
      changed.set(`${tile.column} ${tile.row}`, tile)
    if (pictures.length === 1) return [...changed.values()]
    return [...changed.values()].map((tile) => {
      const layers = pictures.map((picture) => picture.tile(tile.column, tile.row)?.cells).filter((cells) => !!cells)
      return { ...tile, cells: strongest(layers) }
    })
  }
}

function strongest([first, ...others]: Uint8Array[]): Uint8Array {
  if (!others.length) return first
  const cells = first.slice()
  for (const other of others) other.forEach((shade, i) => (cells[i] = Math.max(cells[i], shade)))
  return cells
}
