import type { Machine } from '../machine/machine'

/** Ids and serial numbers come from machines. */
export function folderOf(taskId: string): string {
  if (/[/\\]|\.\./.test(taskId)) throw new Error(`no name for a task: ${taskId}`)
  return `task/${taskId}/`
}

/** Whether it was sent from here, and its files are still there. */
export const isKept = ({ app }: Machine, taskId: string): Promise<boolean> =>
  app.files.exists(`${folderOf(taskId)}job.json`)
