type PopCallback = (key: string) => void

/** The open pages, the oldest first. Each has a key of its own as long as it can be gone back to. */
export class PageStack {
  private static instance: PageStack | undefined
  stack: { key: string }[] = []
  private readonly callbackPopSet = new Set<PopCallback>()

  static getInstance(): PageStack {
    PageStack.instance ??= new PageStack()
    return PageStack.instance
  }

  has(key: string): boolean {
    return this.getIndexByKey(key) >= 0
  }

  getIndexByKey(key: string): number {
    return this.stack.findIndex((page) => page.key === key)
  }

  pushPage(key: string): void {
    this.stack.push({ key })
  }

  /** Drops every page above the position. */
  popPage(index: number): void {
    const popped = this.stack.splice(index + 1)
    for (const { key } of popped) this.notifyPop(key)
  }

  notifyPop(key: string): void {
    if (key) for (const callback of this.callbackPopSet) callback(key)
  }

  addPopCallback(callback: PopCallback): void {
    this.callbackPopSet.add(callback)
  }
}
