import { expect, test, vi } from 'vitest'
import { recommended, refreshRecommended, sendLike } from './community'

const { answers } = vi.hoisted(() => ({ answers: [] as ((value: unknown) => void)[] }))
vi.mock('@/app/cloud/domains', () => ({ getDomain: () => ({ domain: { url: 'cloud' } }) }))
vi.mock('@/app/cloud/requests', () => ({
  cloudRequest: () => new Promise((answer) => answers.push(answer)),
  userHeaders: () => ({}),
}))
vi.mock('@/app/services', () => ({ services: { deviceManager: { getConnectedProductId: () => [] } } }))
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
vi.stubGlobal('navigator', { onLine: true })

const listWith = (like: boolean) => {
  const fox = { id: 7, userAction: { like }, actionSum: { like: like ? 4 : 3 } }
  return [{ items: [fox] }, { items: [fox] }]
}
const shown = () => recommended.value.flatMap(({ cases }) => cases.map(({ isLiked, likes }) => [isLiked, likes]))
const liked = [true, 4]

test('a like that is given while the list is loaded is shown, whichever is answered first', async () => {
  void refreshRecommended()
  answers.shift()!(listWith(false))
  await vi.waitFor(() => expect(shown()).toHaveLength(2))

  const [fox] = recommended.value[0].cases
  void refreshRecommended()
  const liking = sendLike(fox)
  const [answerList, answerLike] = answers.splice(0)
  answerList(listWith(false))
  await vi.waitFor(() => expect(recommended.value[0].cases[0]).not.toBe(fox))
  answerLike(undefined)
  await liking
  expect(shown()).toEqual([liked, liked])

  const loading = refreshRecommended()
  const takingBack = sendLike(recommended.value[0].cases[0])
  const [answerOldList, answerTakingBack] = answers.splice(0)
  answerTakingBack(undefined)
  await takingBack
  answerOldList(listWith(true))
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  answers.shift()!(listWith(false))
  await loading
  expect(shown()).toEqual([
    [false, 3],
    [false, 3],
  ])
})
