import { services } from '@/app/services'
import { OperationStack } from '@/canvas/core/history/operation-stack'
import { CanvasPages } from './pages'

/** Every page of every open project keeps its own steps. */
export class PageHistories extends CanvasPages {
  private readonly stacks = new Map<string, OperationStack>()
  /** The pages of each open project. */
  private readonly projects = new Map<string, string[]>()

  getOperationStack(pageId: string): OperationStack {
    let stack = this.stacks.get(pageId)
    if (!stack) this.stacks.set(pageId, (stack = new OperationStack()))
    return stack
  }

  protected keepHistory(): void {
    if (this.currentCanvas && this.currentId) this.stacks.set(this.currentId, this.currentCanvas.history.stack)
  }

  projectChange(projectId: string): void {
    if (projectId) this.projects.set(projectId, this.allCurrentIds())
    else for (const id of [...this.projects.keys()]) this.projectRemove(id)
  }

  addCanvasId(pageId: string): void {
    const projectId = services.projectStore.getCurrentTempLmrFileId()
    const pages = this.projects.get(projectId) ?? []
    if (!pages.includes(pageId)) this.projects.set(projectId, [...pages, pageId])
  }

  deleteCanvasId(pageId: string): void {
    for (const [id, pages] of this.projects)
      this.projects.set(
        id,
        pages.filter((page) => page !== pageId),
      )
    this.dropPage(pageId)
  }

  projectRemove(projectId: string): void {
    for (const pageId of this.projects.get(projectId) ?? []) this.dropPage(pageId)
    this.projects.delete(projectId)
    const canvas = this.currentCanvas
    if (canvas && !services.projectStore.currentTempLmr) canvas.history.stack = new OperationStack()
  }

  /** Page ids of the open projects besides one. */
  pagesOfOthers(projectId: string): Set<string> {
    return new Set([...this.projects].flatMap(([id, pages]) => (id === projectId ? [] : pages)))
  }

  protected override dropPage(pageId: string): void {
    super.dropPage(pageId)
    this.stacks.delete(pageId)
  }
}
