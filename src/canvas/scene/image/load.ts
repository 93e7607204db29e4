/** An image element with its picture loaded from an address or a data address. */
export function loadImg(source: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error(`The image could not be loaded: ${source.slice(0, 100)}`))
    image.src = source
    if (image.complete && image.naturalWidth > 0) resolve(image)
  })
}
