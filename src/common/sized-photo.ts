/** The maker's image service makes photos of the size that is shown. */
export const sizedPhoto = (address: string, width: number, height = width): string =>
  address.startsWith('https://')
    ? `${address}?x-oss-process=image/resize,m_fill,w_${width},h_${height},limit_0/interlace,1/format,webp`
    : address
