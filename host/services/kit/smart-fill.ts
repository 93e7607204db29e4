import { readFileSync } from 'node:fs'
import type { KitMethods } from '@/common/kit-calls'
import { replaceFile } from '../../files/replace-file'
import type { PiecesRequest } from '../../kit/cameras/like-pieces'
import { planned, unsupported, type Kit } from './kit'

interface Input {
  interface_func: string
  /** Files of the request and of its answer. */
  input_json_path: string
  output_json_path: string
}

/**
 * Finds like pieces in photos of the bed. Whatever a later question needs stands in the answers, so nothing is kept.
 */
export function smartFillMethods({ processes, paths }: Kit) {
  const askedBy = new WeakMap<PiecesRequest, string>()
  const readJson = <Content>(path: string) => JSON.parse(readFileSync(paths.read(path), 'utf8')) as Content

  return {
    async smartFill({ uniqueId, funcName, payload }) {
      switch (funcName) {
        case 'InitFullInterFuncModelsSync':
          return { code: 0 }
        case 'Destroy':
          await processes.cancel('findPieces', (_scene, request) => askedBy.get(request) === uniqueId)
          return { code: 0 }
        case 'FullInterFuncSync':
          return planned(async () => {
            const inputFile = payload?.paths.find(({ attributeName }) => attributeName === 'inputJsonPath')?.value
            const input = readJson<Input>(inputFile ?? '')
            const answerFile = paths.write(input.output_json_path)
            const request = readJson<PiecesRequest>(input.input_json_path)
            request.img_path = paths.read(request.img_path)
            askedBy.set(request, uniqueId)
            const answer = await processes.run('findPieces', input.interface_func, request)
            await replaceFile(answerFile, JSON.stringify(answer))
          })
        default:
          return unsupported
      }
    },
  } satisfies Partial<KitMethods>
}
