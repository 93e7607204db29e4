const ids = new WeakMap<object, number>()
let count = 0

/** Tells classes apart that a minified build gave the same name. */
export function classIdentity(type: { name: string }): string {
  let id = ids.get(type)
  if (!id) ids.set(type, (id = ++count))
  return `${type.name}_${String(type).length}_${id}`
}
