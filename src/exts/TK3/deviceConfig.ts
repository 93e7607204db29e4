import { deviceCard } from '../tk/device-card'
import { look } from './look'

export const deviceConfig = deviceCard({ ...look, extId: 'TK3', sno: 7, deviceWifi: 'Quorvel_TK2_XXXXXX' })
