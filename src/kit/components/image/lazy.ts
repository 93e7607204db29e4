import type { Directive } from 'vue'

export interface LazyOptions {
  /** The picture that is shown while another loads, and after its last attempt has failed. */
  loading?: string
  error?: string
  attempt?: number
}

const EMPTY = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
const REMEMBERED = 100
/** Pictures load a little before they come into view. */
const AHEAD = '100px'

const defaults = { loading: EMPTY, error: EMPTY, attempt: 2 }
export const setLazyDefaults = (options: LazyOptions): void => void Object.assign(defaults, options)

/** Addresses that have loaded before need no other picture in their place. */
const loaded = new Set<string>()
function rememberAddress(address: string) {
  loaded.delete(address)
  loaded.add(address)
  if (loaded.size > REMEMBERED) loaded.delete(loaded.values().next().value!)
}

type State = 'pending' | 'success' | 'error'

class LazyPicture {
  state: State = 'pending'
  private isStopped = false

  constructor(
    private readonly element: HTMLElement,
    readonly address: string,
    readonly asBackground: boolean,
  ) {
    this.show(EMPTY)
  }

  /** Tries the address until it loads or the attempts are used up. */
  async load(): Promise<void> {
    const { element, address } = this
    if (!loaded.has(address)) {
      this.show(element.getAttribute('lazy-loading') || defaults.loading)
      const attempts = Number(element.getAttribute('lazy-attempt')) || defaults.attempt
      if (!(await this.fetch(attempts))) {
        if (this.isStopped) return
        this.state = 'error'
        this.show(element.getAttribute('lazy-error') || defaults.error)
        return
      }
      rememberAddress(address)
    }
    if (this.isStopped) return
    this.state = 'success'
    this.show(address)
  }

  stop(): void {
    this.isStopped = true
  }

  private async fetch(attempts: number): Promise<boolean> {
    for (let attempt = 0; attempt < attempts && !this.isStopped; attempt++) {
      const isLoaded = await new Promise<boolean>((resolve) => {
        const picture = new Image()
        picture.onload = () => resolve(true)
        picture.onerror = () => resolve(false)
        picture.src = this.address
      })
      if (isLoaded) return true
    }
    return false
  }

  private show(address: string): void {
    if (this.asBackground) this.element.style.backgroundImage = `url(${JSON.stringify(address)})`
    else this.element.setAttribute('src', address)
  }
}

const pictures = new WeakMap<Element, LazyPicture>()
let observer: IntersectionObserver | undefined

function onSeen(entries: IntersectionObserverEntry[]) {
  for (const { isIntersecting, target } of entries) {
    if (!isIntersecting) continue
    observer?.unobserve(target)
    void pictures.get(target)?.load()
  }
}

function bindPicture(element: HTMLElement, address: string | undefined, asBackground: boolean) {
  unbindPicture(element)
  if (!address) return
  pictures.set(element, new LazyPicture(element, address, asBackground))
  observer ??= new IntersectionObserver(onSeen, { rootMargin: AHEAD })
  observer.observe(element)
}

function unbindPicture(element: HTMLElement) {
  pictures.get(element)?.stop()
  pictures.delete(element)
  observer?.unobserve(element)
}

/** State of an element's picture. */
export const lazyState = (element: Element): State | undefined => pictures.get(element)?.state

/** Loads a picture when its element comes into view; the argument "background-image" puts it behind the element. */
export const vLazy: Directive<HTMLElement, string | undefined> = {
  mounted: (element, { value, arg }) => bindPicture(element, value, arg === 'background-image'),
  updated(element, { value, arg }) {
    const asBackground = arg === 'background-image'
    const bound = pictures.get(element)
    if (bound?.address !== value || bound?.asBackground !== asBackground) bindPicture(element, value, asBackground)
  },
  unmounted: unbindPicture,
}
