import { deviceCard } from '@lathmere/framework'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'BZ1', sno: 4, deviceWifi: 'Quorvel_BZ1_XXXXXX' })
