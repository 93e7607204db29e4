import { reportFault } from '@/common/faults'

export interface MessageTree {
  [key: string]: string | MessageTree
}

type Tables = Record<string, () => Promise<unknown>>

// Each table is a file of its own, fetched when a language needs it.
const appTables: Tables = import.meta.glob('./tables/app/*.json', { import: 'default' })
const sharedTables: Tables = import.meta.glob('./tables/shared/*.json', { import: 'default' })

async function loadTable(tables: Tables, path: string, name: string): Promise<MessageTree> {
  const table = tables[`${path}/${name}.json`]
  if (!table) {
    console.warn(`Language file not found for ${name}`)
    return {}
  }
  try {
    return (await table()) as MessageTree
  } catch (error) {
    reportFault(`Failed to load language file for ${name}`, error)
    return {}
  }
}

/** The texts that only this application has. */
export const loadAppMessages = (name: string): Promise<MessageTree> => loadTable(appTables, './tables/app', name)

/** The texts that all of the maker's platforms share, and their description as "package". */
export const loadL10nMessages = (name: string): Promise<MessageTree> => loadTable(sharedTables, './tables/shared', name)

/** Later trees win, text by text. None is changed. */
export function mergeMessages(...trees: (MessageTree | undefined)[]): MessageTree {
  const result: MessageTree = {}
  for (const tree of trees)
    for (const [key, value] of Object.entries(tree ?? {})) {
      const previous = result[key]
      result[key] =
        typeof value === 'string' ? value : mergeMessages(typeof previous === 'object' ? previous : undefined, value)
    }
  return result
}
