import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { Records, StoredUser } from './records'
import { asUser, Refusal, type Routes } from './routes'

const FIRST_USER = 10_001
const WRONG_PASSWORD = 20001

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')

/** Users sign in with any address; the first sign-in makes the account. */
export class Accounts {
  constructor(private readonly records: Records) {}

  readonly routes: Routes = {
    'POST /pages/account/session': ({ body }) => ({ token: this.signIn(body.email, body.password) }),
    'GET /user/basic': asUser(({ user }) => this.describe(user)),
    'POST /user/logout': asUser(({ user, request }) => {
      user.tokens = user.tokens.filter((token) => token !== hashOf(String(request.headers.utoken)))
      this.records.save()
      return true
    }),
    'PATCH /v1/user/name': asUser(({ user, body }) => {
      user.userName = String(body.userName)
      this.records.save()
      return true
    }),
    'GET /preload/resources': () => ({}),
    'GET /v1/safety/getPrizeInfo': asUser(() => ({ isFinish: true })),
  }

  signIn(email: string, password: string): string {
    if (!email || !password) throw new Refusal(WRONG_PASSWORD, 'Enter an e-mail address and a password')
    const { users } = this.records.tables
    let user = users.find((each) => each.email === email)
    if (!user) {
      const salt = randomBytes(16).toString('hex')
      const uid = Math.max(FIRST_USER - 1, ...users.map((each) => each.uid)) + 1
      user = { uid, email, userName: email.split('@')[0], salt, password: hashPassword(password, salt), tokens: [] }
      users.push(user)
    } else if (!timingSafeEqual(Buffer.from(user.password), Buffer.from(hashPassword(password, user.salt))))
      throw new Refusal(WRONG_PASSWORD, 'The password is wrong')
    const token = randomBytes(24).toString('base64url')
    user.tokens.push(hashOf(token))
    this.records.save()
    return token
  }

  userOf(token: string | string[] | undefined): StoredUser | null {
    const hash = token ? hashOf(String(token)) : ''
    return this.records.tables.users.find(({ tokens }) => tokens.includes(hash)) ?? null
  }

  private describe({ uid, email, userName }: StoredUser) {
    return { uid, email, userName, avatar: '' }
  }
}

const hashPassword = (password: string, salt: string) => scryptSync(password, salt, 32).toString('hex')
