/**
 * An SVG drawing as a data URL, encoded because a bare "#" would end its data.
 */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200"><rect width="320" height="200" fill="#2d2d34"/>
<path d="M40 150h240M70 150V90h180v60M130 90V60h60v30M160 100v40" fill="none" stroke="#28be44" stroke-width="6"/></svg>`

export const samplePicture = `data:image/svg+xml,${encodeURIComponent(drawing)}`
