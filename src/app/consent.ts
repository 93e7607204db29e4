import { Storage } from './files/storage'

const KEY = 'PRIVACY_NEW_KEY'

/** Whether the user has agreed to the terms. Before that, nothing from outside is opened or fetched. */
export const hasConsent = (): boolean => Storage().get(KEY) === true

export const giveConsent = (): void => Storage().set(KEY, true)
