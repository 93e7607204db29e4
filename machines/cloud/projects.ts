import { randomUUID } from 'node:crypto'
import { closeSync, createReadStream, openSync, rmSync, statSync, writeSync } from 'node:fs'
import { readParts } from '../multipart'
import type { Records, StoredProject } from './records'
import { asUser, Refusal, type Routes } from './routes'

/** Largest number of projects of a user. */
const LIMIT = 10
const LARGEST_FILE = 512 * 1024 ** 2
const NOT_FOUND = 404
const FULL = 20301

/** The users' project files and pictures. */
export function projectRoutes(records: Records, baseUrl: () => string): Routes {
  const { projects } = records.tables
  const nameOf = (url: string) => url.slice(url.lastIndexOf('/') + 1)

  function find(id: string, uid: number): StoredProject {
    const project = projects.find((each) => String(each.id) === id && each.uid === uid)
    if (!project) throw new Refusal(NOT_FOUND, 'There is no such file')
    return project
  }

  return {
    'POST /v1/web/storage/file': asUser(async ({ request }) => {
      const name = randomUUID()
      const file = openSync(records.filePath(name), 'w')
      try {
        await readParts(request, (bytes) => writeSync(file, bytes), LARGEST_FILE)
      } catch (error) {
        rmSync(records.filePath(name))
        throw error
      } finally {
        closeSync(file)
      }
      return { url: `${baseUrl()}/storage/${name}` }
    }),
    'GET /storage/*': ({ path: [name], response }) => {
      const file = records.filePath(/^[\w-]+$/.test(name) ? name : '-')
      const size = statSync(file, { throwIfNoEntry: false })?.size
      if (size === undefined) throw new Refusal(NOT_FOUND, 'There is no such file')
      response.writeHead(200, { 'Content-Length': size, 'Content-Type': 'application/octet-stream' })
      createReadStream(file).pipe(response)
    },
    'GET /v1/web/my/files': asUser(({ user, query }) => {
      const own = projects.filter(({ uid }) => uid === user.uid).reverse()
      const size = Number(query.get('pageSize')) || LIMIT
      const first = (Math.max(1, Number(query.get('current'))) - 1) * size
      return { list: own.slice(first, first + size), limit: LIMIT, pagination: { total: own.length } }
    }),
    'POST /v1/web/my/file': asUser(({ user, body }) => {
      if (projects.filter(({ uid }) => uid === user.uid).length >= LIMIT) throw new Refusal(FULL, 'The space is full')
      const project: StoredProject = {
        id: records.nextId('projects'),
        uid: user.uid,
        name: String(body.name),
        url: String(body.url),
        cover: String(body.cover ?? ''),
        deviceExtID: String(body.deviceExtID ?? ''),
        fileSize: statSync(records.filePath(nameOf(String(body.url)))).size,
        createdAt: Math.floor(Date.now() / 1000),
      }
      projects.push(project)
      records.save()
      return project
    }),
    'PATCH /v1/web/my/file/*/name': asUser(({ user, path: [id], body }) => {
      find(id, user.uid).name = String(body.name)
      records.save()
      return true
    }),
    'DELETE /v1/web/my/file/*': asUser(({ user, path: [id] }) => {
      const project = find(id, user.uid)
      projects.splice(projects.indexOf(project), 1)
      for (const url of [project.url, project.cover]) if (url) rmSync(records.filePath(nameOf(url)), { force: true })
      records.save()
      return true
    }),
  }
}
