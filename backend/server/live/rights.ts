/** What a page's sign-in and table give it a right to, as far as the live channels need to know. */
import { type Caller, turnOf } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import type { Ground } from '../ground.ts'
import type { Group } from './crowd.ts'

interface Rights {
  /** The same text for all who hold the same posts; empty without a sign-in. */
  posts: string
  /** Where the caller works or sits. */
  restaurants: string[]
  /** The restaurant or the account that the caller is signed in with. */
  house: string | null
  /** Whether the table token is a table's. */
  seated: boolean
}

export async function rightsOf({ db }: Ground, caller: Caller): Promise<Rights> {
  const { claims, tableToken } = caller
  if (!claims.session && !tableToken) return { posts: '', restaurants: [], house: null, seated: false }
  const [{ held, table }] = await db.withAllRights(
    query =>
      query<{ held: Omit<Rights, 'seated'> | null; table: string | null }>(
        `select private.posts_held() as held, access.table_restaurant()::text as table
        from set_config('request.claims', $1, true) claims, set_config('request.table_token', $2, true) token`,
        [JSON.stringify(claims), tableToken ?? ''],
      ),
    turnOf(caller),
  )
  if (claims.session && !held) throw new RequestError(401, 'PGRST301', 'La sesión se ha cerrado.')
  const { posts = '', restaurants = [], house = null } = held ?? {}
  return { posts, restaurants: table ? [...restaurants, table] : restaurants, house, seated: !!table }
}

export function groupsOf({ tableToken = '', address = '' }: Caller, { house, seated }: Rights): Group[] {
  if (seated) {
    return [
      ['table', tableToken],
      ['room', address],
    ]
  }
  if (house) return [['house', house]]
  return [
    ['passersBy', address],
    ['allPassersBy', ''],
  ]
}
