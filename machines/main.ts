import { parseArgs } from 'node:util'
import type { TkModelName } from './tk/models'
import { startTkDevice } from './tk/tk-device'

const { values } = parseArgs({
  options: {
    /** Block of loopback addresses, for example 127.20.170; the machines take .2 and the following. */
    block: { type: 'string', default: '127.0.0' },
    models: { type: 'string', default: 'TK1,TK2,TK3' },
    /** Seconds of the machines in one real second. */
    speed: { type: 'string', default: '1' },
  },
})

const models = values.models.split(',') as TkModelName[]
const devices = await Promise.all(
  models.map((model, index) =>
    startTkDevice({
      model,
      address: `${values.block}.${index + 2}`,
      timeFactor: Number(values.speed),
      discovery: true,
    }),
  ),
)
for (const { machine, panelUrl } of devices) console.log(`${machine.modelName} ${machine.address} ${panelUrl}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, async () => {
    await Promise.all(devices.map((device) => device.close()))
    process.exit(0)
  })
