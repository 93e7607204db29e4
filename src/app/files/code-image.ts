/*
 * Turns a text into a QR code or barcode picture and answers it as a data URL. The drawing
 * libraries are loaded on demand, and a failure in loading or drawing is logged and answered as
 * undefined, so callers test the result instead of catching.
 */
import { appLogger } from '@/app/log/app-logger'

/** A QR code as a PNG data URL; nothing when it cannot be made. */
export async function makeQrCodeImage(
  text: string,
  { errorCorrectionLevel = 'H', width = 1000 }: { errorCorrectionLevel?: 'L' | 'M' | 'Q' | 'H'; width?: number } = {},
): Promise<string | undefined> {
  try {
    const { toDataURL } = await import('qrcode')
    // Without `await` a rejection would pass by the `catch` and reach the caller.
    return await toDataURL(text, { margin: 2, width, errorCorrectionLevel })
  } catch (error) {
    appLogger.error('the QR code was not made', error)
    return undefined
  }
}

interface BarcodeOptions {
  format?: string
  displayValue?: boolean
  margin?: number
  /** The width of one bar. */
  width?: number
  height?: number
}

export async function makeBarcodeImage(text: string, options: BarcodeOptions = {}): Promise<string | undefined> {
  try {
    const { default: drawBarcode } = await import('jsbarcode')
    const canvas = document.createElement('canvas')
    const defaults = { format: 'CODE128', displayValue: false, margin: 5, width: 4, height: 200 }
    // The caller's options win: `{ height: 80 }` changes the height and keeps a bar width of 4.
    drawBarcode(canvas, text, { ...defaults, ...options })
    return canvas.toDataURL()
  } catch (error) {
    appLogger.error('the barcode was not made', error)
    return undefined
  }
}
