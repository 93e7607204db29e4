import { tkLook, tkTraits } from '../tk/traits'

export const look = tkLook('TK2', '#3d7bff')
export const traits = { ...tkTraits('40.31.005'), newcomer: { isUnplugged: true } }
