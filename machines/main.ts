import { parseArgs } from 'node:util'
import sharp from 'sharp'
import { simulatedAccessories, simulatedCloud } from '@/common/simulation'
import { Accessories } from './accessories/accessories'
import { startAccessories } from './accessories/server'
import { startCloud } from './cloud/cloud'
import { MODELS } from './models'

// Windows neither replaces nor removes files that the library for pictures keeps open.
sharp.cache(false)

const { values } = parseArgs({
  options: {
    /** Block of loopback addresses, for example 127.20.170; the machines take .2 and the following. */
    block: { type: 'string', default: '127.0.0' },
    models: { type: 'string', default: 'TK1,TK2,TK3' },
    /** Seconds of the machines in one real second. */
    speed: { type: 'string', default: '1' },
    /** Folder in which the cloud keeps accounts and files; without it they go with this program. */
    data: { type: 'string' },
  },
})

function refuseStart(reason: string): never {
  console.error(reason)
  process.exit(1)
}

const models = values.models.split(',').filter(Boolean)
const unknown = models.find((model) => !Object.hasOwn(MODELS, model))
if (unknown) refuseStart(`There is no simulated ${unknown}, only ${Object.keys(MODELS).join(', ')}`)
const timeFactor = Number(values.speed)
if (!(timeFactor > 0)) refuseStart('--speed wants a number above 0')

async function startAll() {
  const accessories = new Accessories()
  const devices = await Promise.all(
    models.map((model, index) =>
      MODELS[model].start({
        serialNumber: `${MODELS[model].serial ?? `${model}-SIM-`}000${models.slice(0, index + 1).filter((other) => other === model).length}`,
        address: `${values.block}.${index + 2}`,
        timeFactor,
        discovery: true,
        accessories,
      }),
    ),
  )
  const ownAddress = `${values.block}.1`
  const cloud = await startCloud({ ...simulatedCloud(ownAddress), folder: values.data })
  // Whoever uses real machines would take them for real accessories.
  const page = models.length ? await startAccessories(accessories, simulatedAccessories(ownAddress)) : undefined
  return { devices, cloud, page }
}

const { devices, cloud, page } = await startAll().catch((error) => {
  if (error.syscall !== 'listen') throw error
  refuseStart(
    `Port ${error.port} is taken, perhaps by another Lathmere. If materials or simulated machines are missing, close the program that uses it and start Lathmere again.`,
  )
})

// The programs that start this one read these lines.
for (const { machine, panelUrl } of devices) console.log(`${machine.modelName} ${machine.address} ${panelUrl}`)
if (page && models.some((model) => MODELS[model].hasAccessories)) console.log(`Accessories: ${page.url}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, async () => {
    await Promise.all([cloud, page, ...devices].map((each) => each?.close()))
    process.exit(0)
  })
