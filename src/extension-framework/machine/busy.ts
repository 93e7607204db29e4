import { watch } from 'vue'
import { PROCESS_MESSAGE_KEYS } from '@/common/enums'
import { raceWithTimeout } from '@/common/timing'
import { isKept } from '../job/folders'
import { isFraming, isWorking, type Machine } from './machine'

const STOP_LIMIT = 3000

/** Ends whatever the machine is at, and tells the user when it may not have understood. */
export async function stopMachine({ host, driver }: Machine): Promise<void> {
  try {
    await raceWithTimeout(driver!.stop(), STOP_LIMIT)
  } catch (error) {
    host.log.error('the machine was not stopped in time', error)
    host.showToast('device.process.cancel_not_confirmed', 'error')
  }
}

/** Whether the machine may be stopped from here: a job that was sent from elsewhere is none of our business. */
export const mayStop = async (machine: Machine): Promise<boolean> =>
  !machine.info.taskId || isKept(machine, machine.info.taskId)

/** Stops the machine if the user agrees: a job would be lost. The question goes with the machine's work. */
export async function askToStop(machine: Machine): Promise<void> {
  const { host, link } = machine
  const over = new AbortController()
  watch(
    () => isWorking(machine) || isFraming(machine),
    () => over.abort(),
    { once: true },
  )
  const question = {
    content: 'device.process.confirm_cancel_task',
    yes: 'device.modal.end',
    no: 'device.process.keep_job',
  }
  const signals = [over.signal, ...(link ? [link.closed] : [])]
  if ((await host.ask(question, AbortSignal.any(signals))) === 'yes') await stopMachine(machine)
}

/** Says what it is busy with, and offers to end that. */
export const tellWork =
  (key: string) =>
  async (machine: Machine): Promise<void> => {
    const link = { labelI18nKey: 'device.modal.end', onClick: () => void askToStop(machine) }
    machine.host.show({ key, options: { duration: 5000 }, link: (await mayStop(machine)) ? link : undefined })
  }

export const tellBusy = tellWork(PROCESS_MESSAGE_KEYS.device_is_working)
