/** Way in which the user chose the machine that is being connected; the analytics want to know. */
export const connectKind = { type: 'wifi' as 'wifi' | 'hotspot' | 'ip' }
