import { deviceCard } from '@lathmere/framework'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'TK1', sno: 9, deviceWifi: 'Quorvel_TK1_XXXXXX' })
