import type { Router } from 'vue-router'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { connectLastDevice, loadLastDevice } from '@/device/last-device'
import { DeApi } from '@/app/services/de-api'
import { offerToReopen } from './reopen-projects'

let hasLookedForUpdates = false

/** What every visit of the home page brings with it: the last machine, projects left open, files from outside. */
export async function beginAtHome(router: Router): Promise<void> {
  const machine = loadLastDevice(false)
  // The question comes before the user can begin something else, whose end would be the end of these projects too.
  const answer = await offerToReopen(router, machine)
  if (answer === 'later') return
  await machine
  void lookForUpdates()
  await takeWhatWasShared(answer === 'continue')
}

async function lookForUpdates(): Promise<void> {
  if (hasLookedForUpdates) return
  hasLookedForUpdates = true
  await services.settingManager.checkSoftUpdate()
  services.settingManager.showUpdateDialog()
}

/** A file opens at once, and then no machine is connected meanwhile; data wait for the machine. */
async function takeWhatWasShared(isReopened: boolean): Promise<void> {
  const { openFile } = DeApi
  const filePath = openFile.getFile()
  const data = openFile.getOpenData()
  openFile.setFile('')
  if (filePath && !isReopened) return openFile.callOpenFileHandler({ filePath })
  try {
    await connectLastDevice()
  } catch (error) {
    appLogger.info('the last machine is not there', String(error))
  }
  if (!data || isReopened) return
  openFile.setOpenDataFromOutside('')
  openFile.callOpenDataHandle(data)
}
