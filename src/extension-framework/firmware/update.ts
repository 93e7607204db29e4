import { partingChecks, passChecks, Refused } from '../checks/checks'
import { isWorking, type Machine } from '../machine/machine'
import { messageServices } from '../messages/message-services'
import { dropOffer, firmwareOffer, isUpdating, type FirmwareOffer, type FirmwareStep } from './firmware'
import { downloadFirmware, installFirmware, LeftAlone, untilInstalled } from './install'
import { versionText } from './packages'

/** The last two percent are for the machine, which starts anew. */
const MOST_SENT = 98

const starting = new WeakSet<Machine>()

/** Leads a machine from its old firmware to the one that it was offered. It goes on without its dialog. */
export async function updateFirmware(machine: Machine): Promise<void> {
  if (starting.has(machine) || isUpdating(machine)) return
  starting.add(machine)
  let offer: FirmwareOffer | undefined
  try {
    if (await isFree(machine)) offer = firmwareOffer(machine)
  } finally {
    starting.delete(machine)
  }
  if (offer) await installOffer(machine, offer)
}

const versionsOf = (machine: Machine, { latestVersion }: Pick<FirmwareOffer, 'latestVersion'>) => ({
  currentVersion: versionText(machine),
  latestVersion,
})

/** Whether the machine is free for an update; until then the notice stays. */
async function isFree(machine: Machine): Promise<boolean> {
  const { app } = machine
  if (!machine.driver) {
    app.showToast('device.firmware.empty_ext')
    return false
  }
  if (isWorking(machine)) {
    const versions = versionsOf(machine, firmwareOffer(machine) ?? { latestVersion: '' })
    app.track('updateFirmware', { result: 'fail', type: 'busy', ...versions })
    app.showToast('device.firmware.busy_tips')
    return false
  }
  try {
    await passChecks(machine, partingChecks(machine))
    return true
  } catch (error) {
    app.log.error('firmware', error)
    if (!(error instanceof Refused)) app.showToast('common.network_error')
    return false
  }
}

/** A request or a download got no answer; everything else is the machine's or the file's fault. */
const isNetworkFailure = (error: unknown): boolean => {
  const { isAxiosError, message } = (error ?? {}) as { isAxiosError?: boolean; message?: string }
  return !!isAxiosError || message === 'networkError'
}

async function installOffer(machine: Machine, offer: FirmwareOffer): Promise<void> {
  const { app } = machine
  const versions = versionsOf(machine, offer)
  const run = new AbortController()
  // Over a cable the machine itself says when it is done.
  const hasToBeAsked = !!machine.driver?.readVersion
  let remove: (() => Promise<unknown>) | undefined

  function goTo(step: FirmwareStep, percent = 0) {
    offer.step = step
    offer.percent = percent
  }
  /** Ends the update. A user who has put it away hears how it ended. */
  const end = (step: FirmwareStep) => {
    goTo(step)
    messageServices.offerFirmware?.(machine)
  }
  const follow = (most: number) => (share: number) => {
    offer.percent = Math.min(most, Math.floor(share * 100))
  }
  try {
    const wanted = offer.packages.filter(({ isChecked }) => isChecked)
    offer.failedAt = 'download'
    goTo('download')
    const fetched = await downloadFirmware(machine, wanted, follow(100))
    ;({ remove } = fetched)
    offer.failedAt = 'update'
    goTo('upload')
    const transfer = { signal: run.signal, onProgress: follow(MOST_SENT) }
    const refused = (await installFirmware(machine, fetched.downloads, transfer)).map(({ id }) => id)
    goTo('updating', MOST_SENT)
    const taken = wanted.filter(({ id }) => !refused.includes(id))
    const late = hasToBeAsked ? await untilInstalled(machine, taken) : []
    // Another attempt is about those that are missing.
    for (const each of taken) each.isChecked = late.includes(each)
    const open = wanted.filter(({ isChecked }) => isChecked)
    if (open.length) throw new Error(`not installed: ${open.map(({ id }) => id).join()}`)
    offer.forceUpdate = false
    end('success')
    app.track('updateFirmware', { result: 'success', ...versions })
    await app.refresh(machine).catch((error) => app.log.warn('after the firmware update', error))
  } catch (error) {
    if (error instanceof LeftAlone) return dropOffer(machine)
    app.log.error('firmware', error)
    app.track('updateFirmware', { result: 'fail', type: offer.failedAt, ...versions })
    if (isNetworkFailure(error)) app.showToast('common.network_error')
    end('failed')
    await machine.driver?.forgetUpdate?.().catch((reason) => app.log.warn('after the failed update', reason))
  } finally {
    run.abort()
    await remove?.().catch((error) => app.log.warn('firmware files', error))
    if (!machine.driver) app.reconnect(machine)
  }
}
