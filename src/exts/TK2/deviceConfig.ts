import { deviceCard } from '@lathmere/framework'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'TK2', sno: 8, deviceWifi: 'Quorvel_TK2_XXXXXX' })
