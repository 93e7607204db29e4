import { loadSVGAsDisplays } from '@/canvas/scene/svg/import/load'

/** Size of the displays that a drawing becomes. */
export async function importDrawing(source: string) {
  const { result } = await loadSVGAsDisplays({ source })
  const { minX, minY, maxX, maxY } = result!.getLocalBounds()
  return { width: maxX - minX, height: maxY - minY }
}
