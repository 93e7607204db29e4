export const look = { label: 'TK1', accent: '#e8563a' }
