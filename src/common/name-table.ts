/** A record in which every name is its own value. */
export const nameTable = <const Name extends string>(names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as { [K in Name]: K }
