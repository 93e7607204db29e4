import { tkLook, tkTraits } from '../tk/traits'

export const look = tkLook('TK3', '#f0a020')
export const traits = tkTraits('40.31.005')
