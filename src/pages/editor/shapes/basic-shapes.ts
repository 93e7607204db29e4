const drawing = (d: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40" width="40mm" height="40mm" fill="none" stroke="currentColor" stroke-width="1">${d}</svg>`

const star = (points: number, inner: number) =>
  Array.from({ length: points * 2 }, (_, i) => {
    const radius = i % 2 ? 20 * inner : 20
    const angle = (i * Math.PI) / points - Math.PI / 2
    return `${(20 + radius * Math.cos(angle)).toFixed(3)} ${(20 + radius * Math.sin(angle)).toFixed(3)}`
  }).join(' ')

const polygon = (corners: number) => `<polygon points="${star(corners, Math.cos(Math.PI / corners))}" />`

/** What most designs begin with. */
export const basicShapes = [
  { name: 'square', markup: drawing('<rect width="40" height="40" />') },
  { name: 'rounded', markup: drawing('<rect width="40" height="40" rx="8" />') },
  { name: 'circle', markup: drawing('<circle cx="20" cy="20" r="20" />') },
  { name: 'line', markup: drawing('<path d="M0 40 40 0" />') },
  { name: 'triangle', markup: drawing('<path d="M20 2.68 40 37.32H0z" />') },
  { name: 'pentagon', markup: drawing(polygon(5)) },
  { name: 'hexagon', markup: drawing(polygon(6)) },
  { name: 'star', markup: drawing(`<polygon points="${star(5, 0.382)}" />`) },
  {
    name: 'heart',
    markup: drawing(
      '<path d="M20 37 3.5 20.5a9.7 9.7 0 0 1 0-13.7 9.7 9.7 0 0 1 13.7 0L20 9.6l2.8-2.8a9.7 9.7 0 0 1 13.7 13.7z" />',
    ),
  },
  { name: 'cross', markup: drawing('<path d="M13 0h14v13h13v14H27v13H13V27H0V13h13z" />') },
  { name: 'arrow', markup: drawing('<path d="M0 13h20V2l20 18-20 18V27H0z" />') },
  { name: 'drop', markup: drawing('<path d="M20 0c8 11 13 17 13 25a13 13 0 0 1-26 0C7 17 12 11 20 0z" />') },
]
