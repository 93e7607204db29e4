import { writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { unzipSync } from 'fflate'
import { JOB_DESCRIPTION, type JobDescription, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import type { JobFiles } from '../motion/interpreter'
import { FileProgram, type Program } from '../motion/program'

/** One program of a job, and the head that it is for. */
export interface Task {
  tool: ToolType
  open(): Program
  /** Files for which the program asks on its way. */
  files?: JobFiles
}

/** Its entries may lie in folders. */
function unpackJob(archive: Uint8Array): JobFiles {
  const entries = Object.entries(unzipSync(archive)).map(([path, bytes]) => [basename(path), bytes] as const)
  return (name) => entries.find(([entry]) => entry === name)?.[1]
}

/** Programs are read in pieces while they run. `place` is where files of their own may begin with. */
function taskOf(tool: ToolType, files: JobFiles, name: string, place: string): Task {
  const program = files(name)
  if (!program) throw new Error(`The job has no "${name}"`)
  writeFileSync(place, program)
  return { tool, open: () => new FileProgram(place), files }
}

/** A picture comes with its program in an archive of its own. */
const readPrint = (archive: Uint8Array, place: string): Task =>
  taskOf(TOOL_TYPE.PRINTER, unpackJob(archive), 'print_gcode.txt', place)

/** Where an archive tells of its first entry whether its size follows only after its data, and how it is packed. */
const HEADER = { flags: 6, method: 8 }
const SIZE_FOLLOWS = 8

/** A picture that is sent by itself is read while it arrives: its entries must be stored, with their sizes first. */
export function readPlainPrint(archive: Uint8Array, place: string): Task {
  if (archive[HEADER.method] || archive[HEADER.flags] & SIZE_FOLLOWS) throw new Error('The picture is packed')
  return readPrint(archive, place)
}

/** The programs of a job, in their order. */
export function readPackage(archive: Uint8Array, place: string): Task[] {
  const files = unpackJob(archive)
  const description = files(JOB_DESCRIPTION)
  if (!description) throw new Error('The job has no description')
  const { task_total, task_list, ...entries }: JobDescription = JSON.parse(Buffer.from(description).toString())
  if (!task_total || task_total !== task_list.length) throw new Error('The job counts its programs wrongly')
  return task_list.map((entry, index) => {
    const { tool_type, file_name } = entries[entry as `t_${number}`]
    const own = `${place}.${index}`
    if (tool_type !== TOOL_TYPE.PRINTER) return taskOf(tool_type, files, file_name, own)
    const print = files(file_name)
    if (!print) throw new Error(`The job has no "${file_name}"`)
    return readPrint(print, own)
  })
}
