import type { CommandRunner } from '@/common/protocol'
import type { SocketCommand } from './socket-protocol'

/** Carries out the command rows of a machine's call table, several at the same time. */
export const commandRunner =
  (send: (command: SocketCommand) => Promise<unknown>): CommandRunner =>
  async (command, argument, { type, options = {} }) => {
    const { dataTransform, ...settings } = options
    const isBuilt = typeof command === 'function'
    const lines = isBuilt ? command(argument) : command
    // A built command holds its argument already.
    const run = (cmd: string) => send({ cmd, args: isBuilt ? undefined : argument, type, ...settings })
    const answer = await (Array.isArray(lines) ? Promise.all(lines.map(run)) : run(lines))
    return dataTransform ? dataTransform(answer) : answer
  }
