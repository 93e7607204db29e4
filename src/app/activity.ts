type Callback = () => void

const activity = new Map<string, Callback>()
const stops = new Map<string, Callback>()
const refreshes = new Map<string, Callback>()
const closedViews = new Map<string, Callback>()

const runCallbacks = (callbacks: Map<string, Callback>) => callbacks.forEach((callback) => callback())

/** Tells screens that the application came to the front, went to the back, or closed its web view. */
export const LMRActivityStateListener = {
  isActive: true,
  add: (key: string, callback: Callback) => void activity.set(key, callback),
  addStop: (key: string, callback: Callback) => void stops.set(key, callback),
  addRefresh: (key: string, callback: Callback) => void refreshes.set(key, callback),
  addListenserWebviewClose: (key: string, callback: Callback) => void closedViews.set(key, callback),
  remove(key: string): void {
    for (const callbacks of [activity, stops, refreshes, closedViews]) callbacks.delete(key)
  },
  onActivity(): void {
    LMRActivityStateListener.isActive = true
    runCallbacks(activity)
  },
  onPause(): void {
    LMRActivityStateListener.isActive = false
    runCallbacks(stops)
  },
  refresh: () => runCallbacks(refreshes),
  didClosewebview: () => runCallbacks(closedViews),
}
