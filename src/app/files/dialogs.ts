import { isBrowser } from '../bridge/platform'
import { fileHelper, type OpenDialogOptions } from './file-helper'
import { chooseInPage, downloadInPage } from './page-files'

/**
 * Lets the user choose a file and answers its path; nothing when the user gave up. Must be called within a click.
 * Without a native host the answer is the file itself, and giving up rejects.
 */
export async function openFileDialog(
  extensions: string[] | string = [],
  type?: OpenDialogOptions['type'],
  allowDirectory = false,
): Promise<string | File | undefined> {
  if (isBrowser()) return chooseInPage(extensions)
  return fileHelper.openDialog({
    filters: [{ name: 'file', extensions: [extensions].flat() }],
    properties: allowDirectory ? ['openFile', 'openDirectory'] : ['openFile'],
    type,
  })
}

/** Reads a file given by path or picked by the user. */
export async function readFileContent(source: string | File, kind = 'text'): Promise<string | Uint8Array> {
  if (typeof source === 'string') return kind === 'text' ? fileHelper.readText(source) : fileHelper.readBytes(source)
  return kind === 'text' ? source.text() : new Uint8Array(await source.arrayBuffer())
}

/** Gives the user a copy of something. */
export async function saveFile(path: string, content: unknown, saveAs = false, options: object = {}): Promise<unknown> {
  const data = content instanceof ArrayBuffer ? new Uint8Array(content) : content
  if (isBrowser()) return downloadInPage(path, data)
  return fileHelper.save(path, data, { write: 'utf8', save: { defaultPath: path, ...options }, saveAs })
}
