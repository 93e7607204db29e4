import { freeMemory } from './free-memory'
import { JobError } from './manifest'
import { tasks, type KitTasks } from './tasks'

export interface TaskReply {
  result?: unknown
  error?: string
  /** The job itself is at fault, not the request. */
  isJobError?: boolean
}

process.on('message', async ({ name, args }: { name: keyof KitTasks; args: unknown[] }) => {
  const reply: TaskReply = {}
  try {
    reply.result = await (tasks[name] as (...args: unknown[]) => unknown)(...args)
  } catch (error) {
    reply.error = error instanceof Error ? error.message : String(error)
    reply.isJobError = error instanceof JobError
  }
  // Without a host nobody waits for the answer.
  process.send!(reply, undefined, undefined, () => undefined)
  freeMemory()
})

// The host was killed.
process.on('disconnect', () => process.exit())
