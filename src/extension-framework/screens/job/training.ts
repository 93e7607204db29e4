import type { AnyExt } from './page-config'

/** Opens the safety training inside the application. */
export function openTraining({ appContext, deviceContext, logError }: AnyExt): void {
  const address: string | undefined = appContext.getDomain?.()?.client.getUrl('profile/training')
  if (!address) return
  deviceContext.openNative?.openWebInApp(address).catch((error) => logError('the training did not open', error))
}
