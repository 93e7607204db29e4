export function browserOptions(): string[]
