import { deviceCard } from '@lathmere/framework'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'NL3', sno: 2, deviceWifi: 'Quorvel_NL3_XXXXXX' })
