import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface StoredUser {
  uid: number
  email: string
  userName: string
  salt: string
  password: string
  /** Hashes of the tokens that are valid. */
  tokens: string[]
}

export interface StoredProject {
  id: number
  uid: number
  name: string
  url: string
  cover: string
  deviceExtID: string
  fileSize: number
  /** Seconds. */
  createdAt: number
}

export interface StoredMaterial {
  id: number
  uid: number
  updatedAt: number
  [member: string]: unknown
}

interface Tables {
  users: StoredUser[]
  projects: StoredProject[]
  materials: StoredMaterial[]
}

/** What the users have left in the cloud: small tables in one file, and uploaded files beside it. */
export class Records {
  readonly tables: Tables
  private readonly file: string

  constructor(readonly folder: string) {
    this.file = join(folder, 'records.json')
    mkdirSync(join(folder, 'files'), { recursive: true })
    this.tables = { users: [], projects: [], materials: [], ...readTables(this.file) }
  }

  filePath(name: string) {
    return join(this.folder, 'files', name)
  }

  save() {
    writeFileSync(this.file + '.part', JSON.stringify(this.tables))
    renameSync(this.file + '.part', this.file)
  }

  nextId(table: keyof Tables) {
    const ids = this.tables[table].map((record) => ('id' in record ? record.id : record.uid))
    return Math.max(0, ...ids) + 1
  }
}

function readTables(file: string): Partial<Tables> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {}
  }
}
