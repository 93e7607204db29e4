export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const node = document.createElement(tag)
  Object.assign(node, properties)
  node.append(...children)
  return node
}

/** Closes the layer that lies over the page now. */
let closeCurrent: (() => void) | undefined

interface LayerOptions {
  title: string
  back: string
  style: string
  content: Node[]
  onClose(): void
}

/** Shows something of the phone's own over the page, with a way back. Answers how it is closed. */
export function openLayer({ title, back, style, content, onClose }: LayerOptions): () => void {
  const close = () => {
    if (!root.isConnected) return
    root.remove()
    closeCurrent = undefined
    onClose()
  }
  const dialog = element(
    'dialog',
    { ariaLabel: title, onclose: close },
    element('header', {}, element('button', { textContent: `‹ ${back}`, onclick: close })),
    ...content,
  )
  const root = element('div', {
    // The application's own keys are not meant.
    onkeydown: (event) => event.stopPropagation(),
  })
  root.attachShadow({ mode: 'open' }).append(element('style', { textContent: style }), dialog)
  document.body.append(root)
  dialog.showModal()
  closeCurrent = close
  return close
}

/** The way back by the browser's button; answers whether there was anything to close. */
export function closeLayer(): boolean {
  const isOpen = !!closeCurrent
  closeCurrent?.()
  return isOpen
}
