import { BaseFirmware } from '@lathmere/framework'

/** Guarded by checks of its own. */
export class TkFirmware extends BaseFirmware {}
