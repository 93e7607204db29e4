/** A firmware file names its version; without one the machine counts on. */
export function upgradedVersion(bytes: Buffer, current: string) {
  const named = /"version":\s*"([\d.]+)"/.exec(bytes.toString('latin1', 0, 4096))
  const [main, model, build] = current.split('.')
  return named?.[1] ?? `${main}.${model}.${String(Number(build) + 1).padStart(3, '0')}`
}
