declare module 'dxf' {
  /** A reader that draws by itself. */
  export class Helper {
    constructor(text: string)
    readonly parsed: {
      header: { insUnits?: number }
      blocks: {
        name: string
        x?: number
        y?: number
        entities: { type: string; block?: string; x?: number; y?: number }[]
      }[]
      entities: { type: string; block?: string }[]
    }
    toSVG(): string
  }
}
