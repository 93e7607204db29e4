export function findFirefox(): string | undefined
export function findWebKitDriver(): string | undefined
