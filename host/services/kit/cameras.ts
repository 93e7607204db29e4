import type { KitMethods } from '@/common/kit-calls'
import { planned, type Kit } from './kit'

/** Photos of a machine's bed. */
export function cameraMethods({ threads, paths }: Kit) {
  return {
    FullImageSync: ({ string_image_path, string_save_path, step_arr, ratio }) =>
      planned(() => {
        const [across, down] = step_arr.split(',').map(Number)
        return threads.run('stitchPictures', {
          rows: string_image_path.split(';').map((row: string) => row.split(',').map((path) => paths.read(path))),
          target: paths.write(string_save_path),
          steps: [across, down],
          ratio: Number(ratio),
        })
      }),
  } satisfies Partial<KitMethods>
}
