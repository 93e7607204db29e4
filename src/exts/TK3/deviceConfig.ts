import { deviceCard } from '../tk/device-card'
import { look, traits } from './look'

export const deviceConfig = deviceCard({ ...look, traits, extId: 'TK3', sno: 7, deviceWifi: 'Quorvel_TK2_XXXXXX' })
