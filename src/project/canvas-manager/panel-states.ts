/** Folded parts of a page's panels. */
interface OuterStatus {
  /** Groups whose members are listed. */
  listFold: string[]
  layerCloseIds: boolean
  elementListCloseIds: boolean
}

/** Open panes of the editor. */
interface CanvasLayerStatus {
  canvasShow: boolean
  layerShow: boolean
  objShow: boolean
  processShow: boolean
}

const FOLDED: OuterStatus = { listFold: [], layerCloseIds: false, elementListCloseIds: false }

const PANES: CanvasLayerStatus = { canvasShow: false, layerShow: false, objShow: false, processShow: true }

/** The pane that closes when the other one opens: two share each place. */
const NEIGHBOUR: Record<keyof CanvasLayerStatus, keyof CanvasLayerStatus> = {
  canvasShow: 'layerShow',
  layerShow: 'canvasShow',
  objShow: 'processShow',
  processShow: 'objShow',
}

/** The editor's panels come back as they were left, for every page and project. */
export class PanelStates {
  private readonly folded = new Map<string, OuterStatus>()
  private readonly panes = new Map<string, CanvasLayerStatus>()

  getOuterStatus(pageId: string): OuterStatus {
    return this.folded.get(pageId) ?? FOLDED
  }

  setOuterStatus(pageId: string, changes: Partial<OuterStatus>): void {
    this.folded.set(pageId, { ...this.getOuterStatus(pageId), ...changes })
  }

  getCanvasLayerStatus(projectId: string): CanvasLayerStatus {
    return this.panes.get(projectId) ?? PANES
  }

  showPane(projectId: string, pane: keyof CanvasLayerStatus, isOpen: boolean): void {
    if (projectId)
      this.panes.set(projectId, { ...this.getCanvasLayerStatus(projectId), [pane]: isOpen, [NEIGHBOUR[pane]]: false })
  }

  drop(pageId: string): void {
    this.folded.delete(pageId)
  }

  dropProject(projectId: string): void {
    this.panes.delete(projectId)
  }
}
