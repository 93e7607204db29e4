/**
 * Types the kit's script: options in, a promised PathKit out.
 */
declare module 'pathkit-wasm/bin/pathkit.js' {
  import type { PathKit } from './path-kit'
  export default function init(options: {
    locateFile?: (file: string) => string
    wasmBinary?: ArrayBufferView | ArrayBuffer
  }): Promise<PathKit>
}
