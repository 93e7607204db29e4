export const look = { label: 'TK3', accent: '#f0a020' }
