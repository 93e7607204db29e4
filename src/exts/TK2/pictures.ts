export const cover = ''
export const readyImg = ''
