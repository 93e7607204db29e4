/** Edge length of one cell in micrometres. */
export const CELL_MICROMETRES = 100
const TILE = 256

export interface PictureTile {
  /** Column and row of the tile; it covers 256 × 256 cells. */
  column: number
  row: number
  /** Strongest power that hit each cell, 0 to 255. */
  cells: Uint8Array
  revision: number
}

export interface CellBox {
  left: number
  top: number
  right: number
  bottom: number
}

const NOWHERE: Readonly<CellBox> = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }

/** What the pictures of one bed count together. */
export class Changes {
  count = 0
  /** All that was marked since the last clean start. */
  box: CellBox = { ...NOWHERE }

  add(left: number, top: number, right: number, bottom: number) {
    const { box } = this
    this.count++
    if (left < box.left) box.left = left
    if (top < box.top) box.top = top
    if (right > box.right) box.right = right
    if (bottom > box.bottom) box.bottom = bottom
  }

  startAfresh() {
    this.box = { ...NOWHERE }
  }
}

/** What one medium has marked, in cells of a tenth of a millimetre; only tiles that were hit take memory. */
export class BurnPicture {
  private readonly tiles = new Map<number, PictureTile>()

  constructor(private readonly changes = new Changes()) {}

  clear() {
    this.tiles.clear()
    this.changes.count++
  }

  /**
   * Burns a straight line; positions in micrometres, power 0 to 1000. A cell counts when the line runs inside it, so
   * that neighbouring runs of a scan row do not reach into each other.
   */
  burnLine(fromX: number, fromY: number, toX: number, toY: number, power: number) {
    const shade = Math.max(1, Math.min(255, Math.round((power * 255) / 1000)))
    const left = Math.floor(Math.min(fromX, toX) / CELL_MICROMETRES)
    const top = Math.floor(Math.min(fromY, toY) / CELL_MICROMETRES)
    const right = Math.ceil(Math.max(fromX, toX) / CELL_MICROMETRES)
    const bottom = Math.ceil(Math.max(fromY, toY) / CELL_MICROMETRES)
    this.changes.add(left, top, Math.max(left + 1, right), Math.max(top + 1, bottom))
    if (fromY === toY)
      this.burnRow(Math.floor(fromY / CELL_MICROMETRES), fromX / CELL_MICROMETRES, toX / CELL_MICROMETRES, shade)
    else
      this.burnSlope(
        fromX / CELL_MICROMETRES,
        fromY / CELL_MICROMETRES,
        toX / CELL_MICROMETRES,
        toY / CELL_MICROMETRES,
        shade,
      )
  }

  /** Darkens the cells of a box by what each one gets: ink grows deeper where dots meet. */
  add({ left, top, right, bottom }: CellBox, shades: Float32Array) {
    this.changes.add(left, top, right, bottom)
    for (let row = top, i = 0; row < bottom; row++)
      for (let column = left; column < right; column++) {
        const shade = Math.round(shades[i++])
        if (!shade) continue
        const { cells } = this.tileAt(column >> 8, row >> 8)
        const index = ((row & 255) << 8) | (column & 255)
        cells[index] = Math.min(255, cells[index] + shade)
      }
  }

  /** Power with which the point was burnt, 0 to 255; millimetres. */
  at(x: number, y: number): number {
    return this.cell(Math.floor((x * 1000) / CELL_MICROMETRES + 1e-6), Math.floor((y * 1000) / CELL_MICROMETRES + 1e-6))
  }

  cell(column: number, row: number): number {
    const tile = this.tile(column >> 8, row >> 8)
    return tile ? tile.cells[((row & 255) << 8) | (column & 255)] : 0
  }

  tile(column: number, row: number): PictureTile | undefined {
    return this.tiles.get(keyOf(column, row))
  }

  changedSince(revision: number): PictureTile[] {
    return [...this.tiles.values()].filter((tile) => tile.revision > revision)
  }

  /** Smallest box of cells that holds all that was burnt; right and bottom lie behind the last cell. */
  bounds(): CellBox | null {
    const box = { ...NOWHERE }
    for (const { column, row, cells } of this.tiles.values()) {
      for (let index = 0; index < cells.length; index++) {
        if (!cells[index]) continue
        const x = column * TILE + (index & 255)
        const y = row * TILE + (index >> 8)
        if (x < box.left) box.left = x
        if (y < box.top) box.top = y
        if (x >= box.right) box.right = x + 1
        if (y >= box.bottom) box.bottom = y + 1
      }
    }
    return box.right > box.left ? box : null
  }

  /** Copies a part of the picture, row after row. */
  read({ left, top, right, bottom }: CellBox): Uint8Array {
    const width = right - left
    const copy = new Uint8Array(width * (bottom - top))
    for (const { column, row, cells } of this.tiles.values()) {
      const fromX = Math.max(left, column * TILE)
      const toX = Math.min(right, (column + 1) * TILE)
      if (fromX >= toX) continue
      for (let y = Math.max(top, row * TILE); y < Math.min(bottom, (row + 1) * TILE); y++) {
        const start = ((y & 255) << 8) | (fromX & 255)
        copy.set(cells.subarray(start, start + toX - fromX), (y - top) * width + fromX - left)
      }
    }
    return copy
  }

  private burnRow(row: number, from: number, to: number, shade: number) {
    const first = Math.floor(Math.min(from, to))
    const last = Math.max(first, Math.ceil(Math.max(from, to)) - 1)
    for (let column = first; column <= last;) {
      const tile = this.tileAt(column >> 8, row >> 8)
      const end = Math.min(last, column | 255)
      const base = (row & 255) << 8
      for (; column <= end; column++) {
        const index = base | (column & 255)
        if (tile.cells[index] < shade) tile.cells[index] = shade
      }
    }
  }

  private burnSlope(x: number, y: number, toX: number, toY: number, shade: number) {
    const dx = toX - x
    const dy = toY - y
    const stepX = Math.sign(dx)
    const stepY = Math.sign(dy)
    let column = stepX < 0 ? Math.ceil(x) - 1 : Math.floor(x)
    let row = stepY < 0 ? Math.ceil(y) - 1 : Math.floor(y)
    const perColumn = dx ? Math.abs(1 / dx) : Infinity
    const perRow = Math.abs(1 / dy)
    let nextColumn = dx ? Math.abs((stepX > 0 ? column + 1 : column) - x) * perColumn : Infinity
    let nextRow = Math.abs((stepY > 0 ? row + 1 : row) - y) * perRow
    for (;;) {
      const tile = this.tileAt(column >> 8, row >> 8)
      const index = ((row & 255) << 8) | (column & 255)
      if (tile.cells[index] < shade) tile.cells[index] = shade
      const reached = Math.min(nextColumn, nextRow)
      if (reached >= 1 - 1e-9) return
      if (nextColumn <= reached + 1e-9) {
        column += stepX
        nextColumn += perColumn
      }
      if (nextRow <= reached + 1e-9) {
        row += stepY
        nextRow += perRow
      }
    }
  }

  private tileAt(column: number, row: number): PictureTile {
    const key = keyOf(column, row)
    let tile = this.tiles.get(key)
    if (!tile) {
      tile = { column, row, cells: new Uint8Array(TILE * TILE), revision: 0 }
      this.tiles.set(key, tile)
    }
    tile.revision = this.changes.count
    return tile
  }
}

const keyOf = (column: number, row: number) => (row + 0x8000) * 0x10000 + column + 0x8000
