const ownEntry = () => document.querySelector<HTMLScriptElement>('script[type=module][src]')?.getAttribute('src')

/** A page that was open while the application was replaced asks for files that are gone: it is loaded anew. */
export function reloadWhenOutdated(): void {
  addEventListener('vite:preloadError', async () => {
    const entry = ownEntry()
    // Without an answer the host is away, and the page goes on when it is back.
    const current = await fetch(location.href, { cache: 'no-store' }).catch(() => undefined)
    if (entry && current && !(await current.text()).includes(entry)) location.reload()
  })
}
