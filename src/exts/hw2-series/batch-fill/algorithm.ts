import { newId, orAborted } from '@lathmere/common'
import type { App } from '@lathmere/framework'
import type { Box } from './tiles'

/** Answers of the kit by question. Boxes and places are in pixels of the picture that it was asked about. */
interface Answers {
  /** The piece under a point, and what it looks like; an empty box when none lies there. */
  GetBox: { readonly refer_box: Box | readonly []; readonly process_tag: string }
  /** Around all pieces that look like it; zeros when it is alone. */
  GetRegion: { readonly region: Box }
  /** Places of its point on each of the others, with the turn in degrees. */
  GetPoints: { readonly xy_lists: readonly (readonly [x: number, y: number, angle?: number])[] }
}

const FOLDER = 'smart_fill'

/** Has the kit look for pieces in pictures. What it keeps of them goes when the finder is closed. */
export function openFinder({ kit, files, log, track }: App, signal: AbortSignal) {
  const uniqueId = newId()

  async function find<Scene extends keyof Answers>(scene: Scene, request: object): Promise<Answers[Scene]> {
    const [question, answer] = ['input', 'result'].map((end) => `${FOLDER}/${scene.toLowerCase()}_${end}.json`)
    const input = {
      interface_func: scene,
      input_json_path: files.getPath(question),
      output_json_path: files.getPath(answer),
    }
    await files.write(question, JSON.stringify(request))
    await files.write(`${FOLDER}/input.json`, JSON.stringify(input))
    signal.throwIfAborted()
    const paths = [{ attributeName: 'inputJsonPath', value: `${FOLDER}/input.json`, isAbsolutePath: false }]
    const { code, msg } = await orAborted(
      kit.smartFill({ uniqueId, funcName: 'FullInterFuncSync', payload: { paths } }),
      signal,
    )
    if (code !== 0) throw new Error(msg ?? `${scene} failed`)
    return JSON.parse(await files.readText(answer))
  }

  return {
    async find<Scene extends keyof Answers>(scene: Scene, request: object): Promise<Answers[Scene]> {
      const start = performance.now()
      const trackResult = (result: 'success' | 'fail', msg?: string) => {
        const type = scene.replace(/\B[A-Z]/, '_$&').toLowerCase()
        track('algorithmResult', { type, result, msg, timeUse: Math.round(performance.now() - start) })
      }
      try {
        const answer = await find(scene, request)
        trackResult('success')
        return answer
      } catch (error) {
        trackResult('fail', String(error))
        throw error
      }
    },
    close() {
      kit.smartFill({ uniqueId, funcName: 'Destroy' }).catch((error) => log.warn('the finder was not closed', error))
    },
  }
}
export type Finder = ReturnType<typeof openFinder>
