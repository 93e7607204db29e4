import { Refusal, asUser, type Routes } from './routes'

/** Projects and pictures of what they become. */
const FILES: Record<string, string> = import.meta.glob('./cases/*', { query: '?raw', import: 'default', eager: true })

export const COLUMN = { id: 1, title: 'Made by others' }

export const CASES = [
  { name: 'Fox key tag', by: 'Mira', likes: 128, model: 'TK2' },
  { name: 'Monstera coaster', by: 'Jonas', likes: 311, model: 'VR1', sale: { origPrice: 12, sellTag: 'BUNDLE' } },
  {
    name: 'Snowflake ornament',
    by: 'Aiko',
    likes: 94,
    model: 'TK3',
    sale: { hasDiscount: true, origPrice: 8, discount: { disPrice: 6, discountPercent: 25 } },
  },
  {
    name: 'Rose bookmark',
    by: 'Mira',
    likes: 57,
    model: 'HW2',
    sale: { origPrice: 3, sellTag: 'New', hasRight: true },
  },
]

/** What others have made, for people who want to begin with something. */
export function communityRoutes(baseUrl: () => string): Routes {
  /** The users and the cases that they like. */
  const likes = new Set<string>()

  return {
    'GET /community/v1/lmr/banners': () => [],
    'GET /community/v2/lmr/blocks': ({ user }) => {
      const items = CASES.map(({ name, by, likes: others, model, sale }, index) => {
        const id = index + 1
        const address = `${baseUrl()}/community/cases/${name.toLowerCase().replaceAll(' ', '-')}`
        const own = [...likes].filter((like) => like.endsWith(`/${id}`)).length
        return {
          id,
          title: name,
          type: 'making',
          deviceName: model,
          createdByName: by,
          createdByHeadpic: '',
          ...(sale && { forSale: true, ...sale }),
          cover: `${address}.svg`,
          lmrFiles: [{ url: `${address}.lmr`, name: `${name}.lmr` }],
          actionSum: { like: others + own, unlike: 0, view: 10 * others },
          userAction: { like: Number(!!user && likes.has(`${user.uid}/${id}`)), unlike: 0, view: 0 },
        }
      })
      return [{ ...COLUMN, moreLink: '', items }]
    },
    'POST /community/v1/web/action/like': asUser(({ user, body }) => {
      const like = `${user.uid}/${body.objectId}`
      if (body.revoke) likes.delete(like)
      else likes.add(like)
      return true
    }),
    'GET /community/cases/*': ({ path: [name], response }) => {
      const file = FILES[`./cases/${name}`]
      if (!file) throw new Refusal(404, 'There is no such case')
      const type = name.endsWith('.svg') ? 'image/svg+xml' : 'application/octet-stream'
      response.writeHead(200, { 'Content-Type': type }).end(file)
    },
  }
}
