import { reportFault } from '@/common/faults'
import { compareVersion } from '@/common/versions'
import { mergeMessages, type MessageTree } from './message-tables'

/** Data folder, as far as it is read. */
export interface TableFolder {
  dataRoot(): string
  exists(path: string): Promise<boolean>
  readJson(path: string): Promise<any>
}

const NAMED_VALUE = /\{\w+\}/g
const namesIn = (text: string): string[] => text.match(NAMED_VALUE) ?? []

/** A sign of the translator's own language would take the screen with it, and a value that nobody gives stays empty. */
const canBeShown = (text: string, english?: string) =>
  !/[{}@|]/.test(text.replace(NAMED_VALUE, '')) &&
  (english === undefined || namesIn(text).every((name) => namesIn(english).includes(name)))

/** The texts that can stand in the place of the English ones; the others are left out one by one. */
function usableTexts(tree: unknown, english?: MessageTree): MessageTree {
  const result: MessageTree = {}
  for (const [key, value] of Object.entries(tree ?? {})) {
    const known = english?.[key]
    if (typeof value === 'string') {
      if (typeof known !== 'object' && canBeShown(value, known)) result[key] = value
    } else if (value && typeof value === 'object' && typeof known !== 'string') {
      result[key] = usableTexts(value, known)
    }
  }
  return result
}

/** Tables that came from the cloud. They count while they are newer than those of the application. */
export class NewerTables {
  /** Empty while there are none. */
  version = ''

  constructor(private readonly host: TableFolder) {}

  private get folder() {
    return `${this.host.dataRoot()}/l10n`
  }

  async find(shipped: string): Promise<void> {
    const description = `${this.folder}/package.json`
    const { version = '' } = (await this.host.exists(description)) ? await this.host.readJson(description) : {}
    this.version = compareVersion(version, shipped) === 1 ? version : ''
  }

  async lay(name: string, shipped: MessageTree, english: MessageTree): Promise<MessageTree> {
    const file = `${this.folder}/${name}.json`
    if (!this.version || !(await this.host.exists(file))) return shipped
    try {
      return mergeMessages(shipped, usableTexts(await this.host.readJson(file), english))
    } catch (error) {
      reportFault('These newer texts cannot be read', name, error)
      return shipped
    }
  }
}
