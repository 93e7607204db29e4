declare module 'potrace/lib/Potrace' {
  interface TracedPath {
    /** Segment i has a tag and the points c[3i], c[3i + 1], c[3i + 2]. */
    curve: { n: number; tag: ('CURVE' | 'CORNER')[]; c: { x: number; y: number }[] }
  }
  export default class Potrace {
    constructor(options?: Record<string, unknown>)
    _luminanceData: unknown
    _pathlist: TracedPath[]
    _bmToPathlist(): void
    _processPath(): void
  }
}
declare module 'potrace/lib/types/Bitmap' {
  export default class Bitmap {
    constructor(width: number, height: number)
    data: Uint8Array
  }
}
