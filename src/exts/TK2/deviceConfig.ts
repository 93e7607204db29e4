import { deviceCard } from '../tk/device-card'
import { look } from './look'

export const deviceConfig = deviceCard({ ...look, extId: 'TK2', sno: 8, deviceWifi: 'Quorvel_TK2_XXXXXX' })
