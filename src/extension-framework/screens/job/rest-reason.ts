/** Why a machine has paused its job by itself, as far as its cover and its safety key tell, and what is to be done. */
export function restReason(isOpen: boolean | undefined, hasKey?: boolean): string | undefined {
  if (hasKey === false) return 'device.process.rest_key'
  return isOpen ? 'device.process.rest_cover' : undefined
}
