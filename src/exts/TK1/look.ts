import { tkLook, tkTraits } from '../tk/traits'

export const look = tkLook('TK1', '#e8563a')
export const traits = { ...tkTraits('40.30.010'), newcomer: { isUnplugged: true } }
