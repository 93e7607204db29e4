/** An opaque value of the kit's enumerations. */
type KitEnum = object

/** A path in the kit's memory; whoever made it calls `delete`. The editing calls change the path and return it. */
export interface KitPath {
  op(other: KitPath, operation: KitEnum): KitPath | null
  simplify(): KitPath | null
  transform(...nineNumbers: number[]): KitPath
  copy(): KitPath
  setFillType(type: KitEnum): void
  getFillTypeString(): 'nonzero' | 'evenodd'
  toSVGString(): string
  delete(): void
}

/** Boolean operations on paths; give it cubic curves instead of arcs, which it cuts into many pieces. */
export interface PathKit {
  NewPath(): KitPath
  /** Nothing for malformed text. */
  FromSVGString(d: string): KitPath | null
  PathOp: Record<'DIFFERENCE' | 'INTERSECT' | 'REVERSE_DIFFERENCE' | 'UNION' | 'XOR', KitEnum>
  FillType: Record<'WINDING' | 'EVENODD', KitEnum>
}

let loading: Promise<PathKit> | undefined

/** One kit a thread, loaded on the first call; a failed load may be tried again. Node passes the file's bytes. */
export function loadPathKit(wasmBinary?: ArrayBufferView): Promise<PathKit> {
  loading ??= loadKit(wasmBinary).catch((error: unknown) => {
    loading = undefined
    throw error
  })
  return loading
}

async function loadKit(wasmBinary?: ArrayBufferView): Promise<PathKit> {
  const [{ default: init }, { default: url }] = await Promise.all([
    import('pathkit-wasm/bin/pathkit.js'),
    import('pathkit-wasm/bin/pathkit.wasm?url'),
  ])
  return init(wasmBinary ? { wasmBinary } : { locateFile: () => url })
}
