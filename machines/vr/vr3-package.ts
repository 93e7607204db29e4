import { createReadStream, createWriteStream } from 'node:fs'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { extract } from 'tar-stream'

const MEMBERS = ['preview.jpg', 'border.gcode', 'motion.gcode', 'description.json']

/** Description of a job by its sender. */
export interface Description {
  mode?: string
  light?: string
  axis?: string
  create_time?: string
  /** Seconds, as text. */
  time?: string
}

/** Unpacks a job: its program goes into a file of its own. Fails when something is missing or lies elsewhere. */
export async function unpackJob(
  archive: string,
  program: string,
): Promise<{ frame: string; description: Description }> {
  const names: string[] = []
  const texts: Record<string, string> = {}
  const members = extract()
  const reading = pipeline(createReadStream(archive), members)
  // Whoever reads the members hears of it, too.
  reading.catch(() => {})
  for await (const member of members) {
    const { name } = member.header
    names.push(name)
    if (name === 'motion.gcode') await pipeline(member, createWriteStream(program))
    else if (MEMBERS.includes(name) && name !== 'preview.jpg') texts[name] = await text(member)
    else member.resume()
  }
  await reading
  // The picture may be left out.
  if (names.join() !== MEMBERS.slice(names.length === 3 ? 1 : 0).join()) throw new Error(`holds ${names.join()}`)
  return { frame: texts['border.gcode'], description: JSON.parse(texts['description.json']) }
}
