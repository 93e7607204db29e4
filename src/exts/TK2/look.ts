import { tkTraits } from '../tk/traits'

export const look = { label: 'TK2', accent: '#3d7bff' }
export const traits = tkTraits('40.31.005')
