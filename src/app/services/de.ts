import { hostGlobals } from '../bridge/platform'

/** The application's single instances, for device extensions. Start-up fills it. */
export const DE: Record<string, any> = {}

hostGlobals.DE = DE
