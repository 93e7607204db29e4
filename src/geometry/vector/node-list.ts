export interface ListNode<T> {
  value: T
  /** Towards `end`. */
  prev?: ListNode<T>
  /** Towards `head`. */
  next?: ListNode<T>
}

function link<T>(prev: ListNode<T> | undefined, next: ListNode<T> | undefined): void {
  if (prev) prev.next = next
  if (next) next.prev = prev
}

/** The anchors of one contour: `end` is the first of them, `head` the last. A closed contour is a ring. */
export class NodeLinkedList<T> {
  head: ListNode<T> | undefined
  end: ListNode<T> | undefined
  length = 0

  static createNode<T>(value: T): ListNode<T> {
    return { value }
  }

  /** Closes the list instead of taking a last value that is the first one again. */
  static create<T>(values: readonly T[], isSame?: (first: T, last: T) => boolean): NodeLinkedList<T> {
    const list = new NodeLinkedList<T>()
    const isRing = values.length > 1 && !!isSame?.(values[0], values[values.length - 1])
    for (const value of isRing ? values.slice(0, -1) : values) list.insert({ value })
    if (isRing) list.close()
    return list
  }

  get isClosed(): boolean {
    return !!this.end && this.end.prev === this.head && this.head?.next === this.end
  }

  /** Appends after `head`. */
  insert(node: ListNode<T>): ListNode<T> {
    if (this.head) return this.insertNext(this.head, node)
    this.length = 1
    this.head = this.end = node
    node.prev = node.next = undefined
    return node
  }

  insertPrev(target: ListNode<T>, node: ListNode<T>): ListNode<T> {
    if (this.length === 0) return this.insert(node)
    const { prev } = target
    link(prev, node)
    link(node, target)
    if (target === this.end) this.end = node
    this.length++
    return node
  }

  insertNext(target: ListNode<T>, node: ListNode<T>): ListNode<T> {
    if (this.length === 0) return this.insert(node)
    const { next } = target
    link(node, next)
    link(target, node)
    if (target === this.head) this.head = node
    this.length++
    return node
  }

  moveToNext(target: ListNode<T>, node: ListNode<T>): void {
    if (node === this.head || node === target) return
    this.delete(node)
    this.insertNext(target, node)
  }

  moveToPrev(target: ListNode<T>, node: ListNode<T>): void {
    if (node === this.end || node === target) return
    this.delete(node)
    this.insertPrev(target, node)
  }

  /** The first match from `head` towards `end`. */
  search(predicate: (value: T) => boolean): ListNode<T> | undefined {
    let node = this.head
    for (let i = 0; node && i < this.length; i++, node = node.prev) if (predicate(node.value)) return node
    return undefined
  }

  /** Without `relink` the neighbours stay apart; a ring opens there. */
  delete(node: ListNode<T>, relink = true): void {
    const { prev, next } = node
    const wasClosed = this.isClosed
    node.prev = node.next = undefined
    if (this.length <= 1) {
      this.head = this.end = undefined
      this.length = 0
      return
    }
    this.length--
    if (node === this.head || (wasClosed && !relink)) this.head = prev
    if (node === this.end || (wasClosed && !relink)) this.end = next
    if (relink) link(prev, next)
    else {
      link(prev, undefined)
      link(undefined, next)
    }
  }

  /** From `end` to `head`; a ring comes back to `end` once more. */
  forEach(fn: (node: ListNode<T>, index: number) => void): void {
    let node = this.end
    for (let index = 0; node; index++, node = node.next) {
      fn(node, index)
      if (index > 0 && node === this.end) return
    }
  }

  toJSON(): T[] {
    const values: T[] = []
    this.forEach((node) => values.push(node.value))
    return values
  }

  close(): void {
    link(this.head, this.end)
  }

  disconnect(): void {
    if (!this.isClosed) return
    link(this.head, undefined)
    link(undefined, this.end)
  }

  clone(isSame?: (first: T, last: T) => boolean): NodeLinkedList<T> {
    return NodeLinkedList.create(this.toJSON(), isSame)
  }

  destroy(): void {
    this.disconnect()
    for (let node = this.end; node;) {
      const { next } = node
      node.prev = node.next = undefined
      node = next
    }
    this.head = this.end = undefined
    this.length = 0
  }
}
