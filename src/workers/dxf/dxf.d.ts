declare module 'dxf' {
  export interface DxfEntity {
    type: string
    x?: number
    y?: number
    /** -1 when it is stored as seen from behind. */
    extrusionZ?: number
    /** Of an insertion. */
    block?: string
    rowCount?: number
    columnCount?: number
  }

  /** A reader that draws by itself. */
  export class Helper {
    constructor(text: string)
    readonly parsed: {
      header: { insUnits?: number }
      blocks: {
        name: string
        x?: number
        y?: number
        entities: DxfEntity[]
      }[]
      entities: DxfEntity[]
    }
    toSVG(): string
  }
}
