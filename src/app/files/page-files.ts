/*
 * Opens and saves files by means of the page alone: one hidden file input, created once and
 * reused, and a link to an object URL that is clicked by script.
 */
import { appLogger } from '@/app/log/app-logger'

const FIXED_INPUT = 'fileDialog'

/** Chooses a file where no native host could open a dialog. */
export function chooseInPage(extensions: string[] | string): Promise<File> {
  const known = document.getElementById(FIXED_INPUT) as HTMLInputElement | null
  const input = known ?? document.createElement('input')
  if (!known) {
    input.id = FIXED_INPUT
    input.type = 'file'
    input.hidden = true
    document.body.append(input)
  }
  // Otherwise choosing the same file again would fire no change event, and the promise would stay
  // open.
  input.value = ''
  // `['png', 'jpg']` becomes '.png,.jpg', while a text is used as it is.
  input.accept = typeof extensions === 'string' ? extensions : extensions.map((name) => `.${name}`).join()
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error('cancel open file.'))
    input.onchange = () => (input.files?.[0] ? resolve(input.files[0]) : giveUp())
    input.oncancel = giveUp
    input.click()
  })
}

/** Hands a file to the browser's downloads. */
export function downloadInPage(name: string, content: unknown): void {
  if (typeof content !== 'string' && !ArrayBuffer.isView(content))
    return appLogger.warn('=> not support save file content', name)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([content as BlobPart]))
  link.download = name.slice(name.lastIndexOf('/') + 1)
  link.click()
  // The browser may still be reading the content after the click, so the URL is released only a
  // minute later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
