const KEY = 'lathmere-page'

/** Names this tab through all its reloads. */
export const pageId = sessionStorage.getItem(KEY) ?? Math.random().toString(36).slice(2)

// A copy of the tab copies what is stored, and must get a name of its own: it is only stored between two loads.
addEventListener('pageshow', () => sessionStorage.removeItem(KEY))
addEventListener('pagehide', () => sessionStorage.setItem(KEY, pageId))
