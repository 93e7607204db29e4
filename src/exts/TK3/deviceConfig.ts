import { deviceCard } from '@lathmere/framework'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'TK3', sno: 7, deviceWifi: 'Quorvel_TK2_XXXXXX' })
