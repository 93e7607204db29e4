/*
 * Builds the rows shown for every machine, and runs the search for firmware that one of them
 * starts. Facts of the machine come from its info and its model, while the state of network and
 * software is handed in as a `MachinePage`; nothing is kept here between calls. Links without a
 * page are left out of sight or passed on empty to their row. The buttons for network and password
 * go through `changeSetting`, so that checks can hold them back.
 */
import { translate, type SettingItem } from '@/kit'
import { partingChecks } from '../../checks/checks'
import { checkFirmware, hasNewFirmware, isUpdating } from '../../firmware/firmware'
import { versionText } from '../../firmware/packages'
import { pageAbout, type Machine } from '../../machine/machine'
import { changeSetting } from './change'
import { buttonRow, groupRow, linkRow, textRow } from './rows'

/** State of a machine's network and of its model's software, as the application knows it. */
export interface MachinePage {
  /**
   * Decides two things: whether the button for joining a network is shown, and whether leaving the
   * page is checked first.
   */
  readonly isOnOwnNetwork: boolean
  /** Whether its own network wants a password; nothing when it does not tell. */
  readonly hasHotspotPassword?: boolean
  /** Whether it has joined one of the user's, or shall; nothing while its address there is not known. */
  readonly hasNetwork?: boolean
  /**
   * Only sets the red dot; the button for updating depends on the next field.
   */
  readonly hasNewerSoftware: boolean
  readonly canUpdateSoftware: boolean
  updateSoftware(): unknown
}

/** Every machine has this address on its own network, which leads to no cloud. */
const OWN_ADDRESS = '192.168.40.1'

/** Looks for newer firmware, and tells what came of it. An update that runs is shown again. */
export async function lookForFirmware(machine: Machine): Promise<void> {
  const { app, info } = machine
  // Comes before the test of the address, so that a running update is shown on the machine's own
  // network too. Neither checks nor the result are waited for.
  if (isUpdating(machine)) {
    void checkFirmware(machine, { isManual: true })
    return
  }
  // Ends here before any check or request, as there is no cloud to ask.
  if (info.ip === OWN_ADDRESS) return app.showToast('common.network_error', 'error')
  await changeSetting(machine, 'checkFirmware', async () => {
    try {
      // Only the lack of newer firmware is told here; when some is found, this function adds no
      // message.
      if (!(await checkFirmware(machine, { isManual: true })))
        app.showToast('device.firmware.latest_firmware', 'success')
    } catch (error) {
      // Caught inside, so that a failed search gets its own words. Passed on, it would be logged
      // as an error and told as a setting that was refused.
      app.log.warn('firmware', error)
      app.showToast('setting.check_update_fail', 'error')
    }
  })
}

function network({ hasNetwork }: MachinePage, ip?: string): string {
  if (hasNetwork === undefined) return '-'
  return hasNetwork && ip && ip !== '0.0.0.0' ? ip : 'device.common.not_configured'
}

/**
 * Gives nothing for a head that is not recognized, which the rows turn into a general text and a
 * link to help.
 */
function headText({ model, info }: Machine): string | undefined {
  // Power is one number or a list, and `flat` makes a list of both. [10, 2] passes, [10, 0] does
  // not, and neither does a power that is missing.
  const hasLaser = [info.power].flat().every((watts) => watts > 0)
  // An unknown head outweighs everything else, even for a model that works without a laser.
  if (info.isHeadUnknown || !(hasLaser || model.worksWithoutLaser)) return undefined
  // The model's own words come first; otherwise 10 gives "10 W" and [10, 2] gives "10 / 2 W".
  return model.headText?.(info) ?? `${[info.power].flat().join(' / ')} W`
}

/** What is told of every machine. */
export function baseSettings(machine: Machine, page: MachinePage): SettingItem[] {
  const { app, info, model } = machine
  const pageOf = (name: string) => pageAbout(machine, name)
  const head = headText(machine)
  // Over its own network a machine at work would lose us.
  const checks = page.isOnOwnNetwork ? partingChecks(machine) : []
  // Returns a handler, so the checks run at the click and not while the rows are built. The list
  // is passed even when empty, since leaving it out would bring in the model's checks for changes.
  const goTo = (path: string) => () => changeSetting(machine, path, () => app.router.push(path), checks)
  return [
    textRow('name', info.name || '-', 'device.setting.name'),
    groupRow('powerGroup', model.worksWithoutLaser ? 'device.nl2.work_head' : 'device.setting.model', [
      textRow('power', head ?? translate('device.setting.unrecognized_laser_model')),
      buttonRow(
        'laserFaq',
        'device.setting.unrecognized_laser_faq',
        { text: true, href: pageOf('laserFaq') },
        !!head || !pageOf('laserFaq'),
      ),
    ]),
    textRow('snCode', info.snCode, 'device.setting.serial_num'),
    {
      ...groupRow('deviceExtVersionGroup', 'device.setting.ext_version', [
        textRow('extVersion', model.version),
        buttonRow(
          'updateExtVersion',
          'device.setting.update_new_ext_version',
          { onClick: page.updateSoftware },
          !page.canUpdateSoftware,
        ),
        buttonRow(
          'checkExtVersion',
          'device.common.check_change_log',
          { text: true, href: pageOf('updateLog') },
          !pageOf('updateLog'),
        ),
      ]),
      showRedDot: page.hasNewerSoftware,
    },
    {
      ...groupRow('firmwareVersionGroup', 'device.setting.firmware_version', [
        textRow('firmwareVersion', versionText(machine)),
        buttonRow(
          'firmwareVersionButton',
          isUpdating(machine) ? 'app_v2_1_x.updating' : 'device.setting.check_firmware',
          { onClick: () => lookForFirmware(machine) },
          !model.firmwareContentId || (!machine.driver && !isUpdating(machine)),
        ),
      ]),
      showRedDot: hasNewFirmware(machine),
    },
    groupRow('wifiConfigGroup', 'device.connect.wifi_config', [
      textRow('network', translate(network(page, info.ip))),
      buttonRow(
        'wifiConfig',
        'device.connect.wifi_config_button_label',
        { onClick: goTo('/configWifiByHotspot') },
        !page.isOnOwnNetwork,
      ),
    ]),
    {
      ...groupRow('hotspotPassword', 'device.connect.hotspot_password', [
        textRow('hotspotPasswordText', page.hasHotspotPassword ? '••••••••' : ''),
        buttonRow(
          'hotspotPasswordButton',
          page.hasHotspotPassword ? 'device.connect.hotspot_password_button_modify' : 'mobile.common.go_to_setting',
          { onClick: goTo('/modifyHotspotPwd') },
        ),
      ]),
      hidden: page.hasHotspotPassword === undefined,
    },
    linkRow('safe_use_specifications', 'setting.safe_use_specifications', pageOf('safety')),
    linkRow('device_introduction', 'device.list.device_introduction', pageOf('guide')),
  ]
}
