export const look = { label: 'TK2', accent: '#3d7bff' }
