import { viewOfEvent } from '@/common/view-events'
import { DeApi } from './de-api'

/** Sends a notice to the application's main view; answers what the view says. */
export const postMessageToMain = (name: string, data?: unknown): any =>
  DeApi.postMessageToMain(`${viewOfEvent(name)}:${name}`, data)
