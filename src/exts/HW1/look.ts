/*
 * Gives the HW1 the common flatbed look with its own name and colour.
 */
import { flatbedLook } from '../flatbed/traits'

export const look = flatbedLook('Cendral', '#e0643c')
