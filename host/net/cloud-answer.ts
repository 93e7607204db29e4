/** Takes the content out of the services' common envelope. */
export function dataOf(text: string): any {
  const { code, data, message } = JSON.parse(text)
  if (code !== 0) throw new Error(message || `The cloud service refused with ${code}`)
  return data ?? {}
}
