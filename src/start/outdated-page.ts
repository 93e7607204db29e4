const ownEntry = () => document.querySelector<HTMLScriptElement>('script[type=module][src]')?.getAttribute('src')

/** Whether the application was replaced since this page was opened. */
export async function isOutdated(): Promise<boolean> {
  const entry = ownEntry()
  // Without an answer the host is away, and the page goes on when it is back.
  const current = await fetch(location.href, { cache: 'no-store' }).catch(() => undefined)
  return !!entry && !!current?.ok && !(await current.text()).includes(entry)
}

/** An outdated page asks for files that are gone: it is loaded anew. */
export function reloadWhenOutdated(): void {
  addEventListener('vite:preloadError', async () => {
    if (await isOutdated()) location.reload()
  })
}
