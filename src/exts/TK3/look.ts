import { tkTraits } from '../tk/traits'

export const look = { label: 'TK3', accent: '#f0a020' }
export const traits = tkTraits('40.31.005')
