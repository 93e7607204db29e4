import { reactive, shallowReactive } from 'vue'
import { isWorking, type Machine } from '../machine/machine'
import { messageServices } from '../messages/message-services'
import { contentVersion, readPackages, type FirmwarePackage } from './packages'

/** Cloud addresses of the newest firmware: one package for all, or several. */
const LATEST = { one: '/efficacy/v1/package/version/latest', split: '/efficacy/v1/packages/version/latest' }
/** Time until a user is reminded again (ms). */
const REMIND_AFTER = 3 * 24 * 60 * 60 * 1000

export type FirmwareStep =
  'changeLog' | 'changeLogForce' | 'appVersionLow' | 'download' | 'upload' | 'updating' | 'success' | 'failed'

/** Newer firmware that the cloud offers for a machine, and how far it has come. */
export interface FirmwareOffer {
  readonly packages: readonly FirmwarePackage[]
  readonly latestVersion: string
  /** Whether it needs a newer application. */
  readonly appVersionLow: boolean
  /** Whether no job begins before it is installed. */
  forceUpdate: boolean
  step: FirmwareStep
  percent: number
  /** Step at which the last attempt failed. */
  failedAt: 'download' | 'update'
}

const offers = shallowReactive(new WeakMap<Machine, FirmwareOffer>())

/** What the last check found; reactive. */
export const firmwareOffer = (machine: Machine): FirmwareOffer | undefined => offers.get(machine)

/** New firmware is on its way. */
export const isUpdating = (machine: Machine): boolean =>
  ['download', 'upload', 'updating'].includes(offers.get(machine)?.step ?? '')

/** Whether the end of its connection would end a job, or break off an update. */
export const isOccupied = (machine: Machine): boolean => isWorking(machine) || isUpdating(machine)

/** Whether there is newer firmware that was not installed yet. */
export const hasNewFirmware = (machine: Machine): boolean => (offers.get(machine)?.step ?? 'success') !== 'success'

const noticeOf = ({
  appVersionLow,
  forceUpdate,
}: Pick<FirmwareOffer, 'appVersionLow' | 'forceUpdate'>): FirmwareStep =>
  appVersionLow ? 'appVersionLow' : forceUpdate ? 'changeLogForce' : 'changeLog'

/** The user has seen how it went. What was installed is no offer any more. */
export function closeOffer(machine: Machine): void {
  const offer = offers.get(machine)
  if (offer?.step === 'success') offers.delete(machine)
  else if (offer && !isUpdating(machine)) offer.step = noticeOf(offer)
}

export function dropOffer(machine: Machine): void {
  offers.delete(machine)
}

/**
 * Offers what it finds when the user asked for it, or has not put it off lately. Answers whether there is something.
 */
export async function checkFirmware(machine: Machine, { isManual = false } = {}): Promise<boolean> {
  // Its end must be seen before something new takes its place.
  const isUnderWay = () => isUpdating(machine) || ['success', 'failed'].includes(offers.get(machine)?.step ?? '')
  if (!isUnderWay()) {
    const offer = await findFirmware(machine)
    if (!isUnderWay()) {
      if (offer) offers.set(machine, offer)
      else offers.delete(machine)
      if (!offer) return false
    }
  }
  const { confirmFirmwareRemindLaterTime: remindedAt = 0 } = machine.info
  const isDue = !isUpdating(machine) && Date.now() - remindedAt > REMIND_AFTER
  if (isManual || isDue) messageServices.offerFirmware?.(machine)
  return true
}

async function findFirmware(machine: Machine): Promise<FirmwareOffer | undefined> {
  const { model, info, app } = machine
  if (!model.firmwareContentId) return undefined
  const isSplit = !!model.firmware?.isSplit
  // Developers can take the place of a machine, and of an application.
  const mock = (key: string) => localStorage.getItem(key) || undefined
  const versionOf = (version: string) => contentVersion(mock('mockFirmwareVersion') ?? version)
  const answer = await app.request({
    url: isSplit ? LATEST.split : LATEST.one,
    method: 'post',
    data: {
      domain: 'lmr',
      region: 'en',
      contentId: model.firmwareContentId,
      deviceId: mock('mockUpdateDeviceId') ?? info.snCode,
      ...(isSplit
        ? {
            packages: (info.packages ?? []).map((each) => ({
              contentId: each.contentId,
              contentVersion: versionOf(each.contentVersion),
            })),
          }
        : { contentVersion: versionOf(info.version) }),
    },
  })
  const { packages, appVersionLow } = readPackages(
    machine,
    [answer ?? []].flat(),
    mock('mockAppVersion') ?? app.version,
  )
  if (!packages.length) return undefined
  const forceUpdate = true
  return reactive({
    packages,
    appVersionLow,
    forceUpdate,
    latestVersion: packages.map(({ version }) => version).join(),
    step: noticeOf({ appVersionLow, forceUpdate }),
    percent: 0,
    failedAt: 'download' as const,
  })
}
