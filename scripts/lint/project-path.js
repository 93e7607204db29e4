import { relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '../..')

/** A file's path below the project's folder, with slashes on Windows too. */
export const projectPath = (file) => relative(root, file).replaceAll('\\', '/')
