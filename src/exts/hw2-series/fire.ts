import type { Hw2 } from './info'

/** Whose records are on their way. */
const sending = new WeakSet<Hw2>()

/** Sends what the machine has kept of a flame to its maker; until it is there, the machine keeps it. */
export async function sendFireRecords(machine: Hw2): Promise<void> {
  const { driver, app, info } = machine
  if (!driver || sending.has(machine)) return
  sending.add(machine)
  try {
    const records = await driver.fireRecords()
    if (!records.size) return
    const name = `${info.snCode}_${new Date()}`.replace(/\s+/g, '_')
    const msg = await app.photos.uploadToPublic(records, `lmr/flame/${name}.tar.gz`)
    app.track('getMechineFire', { msg })
    await driver.removeFireRecords()
  } catch (error) {
    app.log.warn('the records of a flame were not sent', error)
  } finally {
    sending.delete(machine)
  }
}
