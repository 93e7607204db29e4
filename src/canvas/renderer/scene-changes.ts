import { RenderGroup, type Container } from 'pixi.js'

const listeners = new WeakMap<Container, () => void>()

/** Calls back whenever something under a stage has changed in a way that the next frame would show. */
export function watchScene(stage: Container, onChange: () => void): void {
  // Without a render group of its own, changes would only be told from the first frame on.
  stage.enableRenderGroup()
  listeners.set(stage, onChange)
}

function requestFrame(group: RenderGroup | null): void {
  let top = group
  while (top?.renderGroupParent) top = top.renderGroupParent
  if (top?.root) listeners.get(top.root)?.()
}

/** Asks for a frame where only that finds out what is new: pixels in a texture, and all that an `onRender` looks at. */
export const askForFrame = (object: Container): void => requestFrame(object.renderGroup ?? object.parentRenderGroup)

// Here the renderer itself learns what it has to bring up to date, whatever changed it.
const { onChildUpdate, onChildViewUpdate } = RenderGroup.prototype
const isStructureNew = new WeakMap<RenderGroup, boolean>()
Object.defineProperties(RenderGroup.prototype, {
  onChildUpdate: {
    value(this: RenderGroup, child: Container) {
      onChildUpdate.call(this, child)
      requestFrame(this)
    },
  },
  onChildViewUpdate: {
    value(this: RenderGroup, child: Container) {
      onChildViewUpdate.call(this, child)
      requestFrame(this)
    },
  },
  structureDidChange: {
    get(this: RenderGroup) {
      return isStructureNew.get(this) ?? false
    },
    set(this: RenderGroup, isNew: boolean) {
      isStructureNew.set(this, isNew)
      if (isNew) requestFrame(this)
    },
  },
})
