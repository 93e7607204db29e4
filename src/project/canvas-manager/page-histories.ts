import { services } from '@/app/services'
import type { CanvasHistory } from '@/canvas/core/history/history'
import { OperationStack } from '@/canvas/core/history/operation-stack'
import type { Point } from '@/geometry'
import type { PageList } from './pages'

/** Every page of every open project keeps its own steps. */
export class PageHistories {
  private readonly stacks = new Map<string, OperationStack>()
  /** The pages of each open project. */
  private readonly projects = new Map<string, string[]>()
  /** The steps before a page's whole design was moved, and the way that it went, by the steps since. */
  private readonly beforeMove = new WeakMap<OperationStack, { stack: OperationStack; way: Point }>()

  constructor(
    private readonly pages: PageList,
    /** Hears of what is gone for good. */
    private readonly onDrop: Record<'page' | 'project', (id: string) => void>,
  ) {}

  of(pageId: string): OperationStack {
    let stack = this.stacks.get(pageId)
    if (!stack) this.stacks.set(pageId, (stack = new OperationStack()))
    return stack
  }

  /** The page is about to leave the canvas. */
  keep(): void {
    const { canvas, currentId } = this.pages
    if (canvas && currentId) this.stacks.set(currentId, canvas.history.stack)
  }

  /**
   * The whole design was moved, which is no step. Older ones would bring its parts back to where they lay: they hold
   * again only when it returns, and nothing was changed meanwhile.
   */
  followMove(history: CanvasHistory, way: Point): void {
    const { stack, canUndo } = history
    const before = this.beforeMove.get(stack)
    if (before && !canUndo && before.way.x + way.x === 0 && before.way.y + way.y === 0) {
      history.stack = before.stack
      return
    }
    history.stack = new OperationStack()
    this.beforeMove.set(history.stack, { stack, way })
    history.begin()
  }

  /** Notes the pages of the open project; without one all are closed. */
  follow(projectId: string): void {
    if (projectId) this.projects.set(projectId, this.pages.ids())
    else for (const id of [...this.projects.keys()]) this.removeProject(id)
  }

  addPage(pageId: string): void {
    const projectId = services.projectStore.currentId
    const pages = this.projects.get(projectId) ?? []
    if (!pages.includes(pageId)) this.projects.set(projectId, [...pages, pageId])
  }

  removePage(pageId: string): void {
    for (const [id, pages] of this.projects)
      this.projects.set(
        id,
        pages.filter((page) => page !== pageId),
      )
    this.drop(pageId)
  }

  removeProject(projectId: string): void {
    for (const pageId of this.projects.get(projectId) ?? []) this.drop(pageId)
    this.projects.delete(projectId)
    this.onDrop.project(projectId)
    const { canvas } = this.pages
    if (canvas && !services.projectStore.current) canvas.history.stack = new OperationStack()
  }

  /** Page ids of the open projects besides one. */
  pagesOfOthers(projectId: string): Set<string> {
    return new Set([...this.projects].flatMap(([id, pages]) => (id === projectId ? [] : pages)))
  }

  private drop(pageId: string): void {
    this.stacks.delete(pageId)
    this.onDrop.page(pageId)
  }
}
