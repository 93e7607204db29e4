import { BurnPicture, CELL_MICROMETRES, Changes, type CellBox, type PictureTile } from './burn-picture'

/**
 * Medium of the laser's marks. Whoever brings other media names them; a colour ends the name, as in "pen #ff0000". A
 * second laser's begins with this word.
 */
export const BEAM = 'beam'

/** All that lies on the bed, a picture for each medium. Read as a whole it shows them laid over each other. */
export class Marks {
  /** Counts the sheets of material that were laid in. */
  sheet = 1
  private readonly changes = new Changes()
  private readonly pictures = new Map<string, BurnPicture>([[BEAM, new BurnPicture(this.changes)]])

  /** Rises with every change. */
  get revision(): number {
    return this.changes.count
  }

  /** What was marked since the last job began, in millimetres. */
  get latest(): Record<'x' | 'y' | 'width' | 'height', number> | null {
    const { box } = this.changes
    if (box.right < box.left) return null
    const [x, y, right, bottom] = [box.left, box.top, box.right, box.bottom].map(
      (cells) => (cells * CELL_MICROMETRES) / 1000,
    )
    return { x, y, width: right - x, height: bottom - y }
  }

  /** Names of the media that have marked so far. */
  get media(): string[] {
    return [...this.pictures].filter(([, picture]) => picture.bounds()).map(([medium]) => medium)
  }

  /** Something other than burnt or cut. */
  get isColoured(): boolean {
    return [...this.pictures.keys()].some(colourOf)
  }

  of(medium: string): BurnPicture {
    const picture = this.pictures.get(medium) ?? new BurnPicture(this.changes)
    this.pictures.set(medium, picture)
    return picture
  }

  beginJob(): void {
    this.changes.startAfresh()
  }

  clear(): void {
    for (const picture of this.pictures.values()) picture.clear()
    this.beginJob()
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
    return strongestOf([...this.pictures.values()].map((picture) => picture.read(box)))
  }

  /** The bed as it looks, in red, green and blue for each cell: white paper, and black where no colour is named. */
  readColours(box: CellBox): Uint8ClampedArray {
    const colours = new Uint8ClampedArray((box.right - box.left) * (box.bottom - box.top) * 3).fill(255)
    for (const [medium, picture] of this.pictures) {
      const colour = colourOf(medium) ?? [0, 0, 0]
      picture.read(box).forEach((shade, i) => {
        if (shade)
          for (let part = 0; part < 3; part++) colours[i * 3 + part] *= 1 - ((255 - colour[part]) * shade) / 255 ** 2
      })
    }
    return colours
  }

  /** Places of the tiles that have changed, each with what the media have left there. */
  changedSince(revision: number): { column: number; row: number; layers: Layer[] }[] {
    const pictures = [...this.pictures]
    const changed = new Map<string, PictureTile>()
    for (const tile of pictures.flatMap(([, picture]) => picture.changedSince(revision)))
      changed.set(`${tile.column} ${tile.row}`, tile)
    return [...changed.values()].map(({ column, row }) => ({
      column,
      row,
      layers: pictures.flatMap(([medium, picture]) => {
        const tile = picture.tile(column, row)
        return tile ? [{ colour: colourOf(medium), isBurnt: medium.startsWith(BEAM), cells: tile.cells }] : []
      }),
    }))
  }
}

/** Marks of one medium on a tile. */
export interface Layer {
  /** Red, green and blue, where the medium names them. */
  colour?: number[]
  isBurnt: boolean
  cells: Uint8Array
}

function colourOf(medium: string): number[] | undefined {
  const [, digits] = /#([\da-f]{6})$/i.exec(medium) ?? []
  return digits ? [0, 2, 4].map((at) => parseInt(digits.slice(at, at + 2), 16)) : undefined
}

function strongestOf([first, ...others]: Uint8Array[]): Uint8Array {
  if (!others.length) return first
  const cells = first.slice()
  for (const other of others)
    other.forEach((shade, i) => {
      cells[i] = Math.max(cells[i], shade)
    })
  return cells
}
