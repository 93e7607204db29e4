import type { MachineLook } from '@lathmere/framework'
import { flatbedLook } from '../flatbed/traits'

export const look: MachineLook = { ...flatbedLook('NL1', '#2f9e8f'), lights: ['green', 'blue_white'] }
