export interface ShapeEntry {
  name: string
  /** Its address beside the page. */
  file: string
  /** The shape's number in the file, from 1. */
  fileIndex: number
}

const listShapes = (group: string, folder: string, count: number, type = 'svg'): ShapeEntry[] =>
  Array.from({ length: count }, (_, i) => {
    const name = `${group}-${i + 1}`
    return { name, file: `svg-shapes/${folder}/${name}.${type}`, fileIndex: i + 1 }
  })

export const SHAPE_LIBRARY = {
  basic: listShapes('basic', '1-basic', 30),
  festival: listShapes('festival', '2-festival', 30),
  plant: listShapes('plant', '3-plant', 25),
  animal: listShapes('animal', '4-animal', 30),
  /** Depth pictures: the lighter, the higher. */
  embossment: listShapes('embossment', '5-embossment', 38, 'png'),
  border: listShapes('border', '6-border', 30),
  others: listShapes('others', '7-others', 30),
}

type ShapeGroup = keyof typeof SHAPE_LIBRARY

export const SHAPE_GROUP_NAMES: Readonly<Record<ShapeGroup, string>> = {
  basic: 'mobile.editor.basic',
  festival: 'mobile.editor.festival',
  plant: 'mobile.editor.plant',
  animal: 'mobile.editor.animal',
  embossment: 'mobile.editor.embossment',
  border: 'mobile.editor.border',
  others: 'mobile.editor.others',
}

/** Depth pictures are for machines that carve them. */
export const shapeGroups = (canCarve: boolean): ShapeGroup[] =>
  (Object.keys(SHAPE_LIBRARY) as ShapeGroup[]).filter((group) => group !== 'embossment' || canCarve)
