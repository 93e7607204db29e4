import { tkTraits } from '../tk/traits'

export const look = { label: 'TK1', accent: '#e8563a' }
export const traits = tkTraits('40.30.010')
