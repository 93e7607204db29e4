/**
 * Declares the part of tess2 used for filling: flat contours go in, flat vertices and polygon
 * elements come out.
 */
declare module 'tess2' {
  interface Options {
    contours: readonly ArrayLike<number>[]
    windingRule?: number
    elementType?: number
    polySize?: number
    vertexSize?: number
  }
  const Tess2: {
    WINDING_ODD: number
    WINDING_NONZERO: number
    POLYGONS: number
    tesselate(options: Options): { vertices: number[]; elements: number[]; elementCount: number }
  }
  export default Tess2
}
