import sharp from 'sharp'

// It would keep open what it has read by its path, and Windows neither replaces nor removes open files.
sharp.cache(false)

export { sharp }
