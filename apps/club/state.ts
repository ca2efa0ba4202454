/** State of the club's page. */
import type { Member, Purchase } from '../../domain/club.ts'
import type { Functions } from '../../domain/rows.ts'

export const page = {
  screen: 'loader' as
    | 'loader'
    | 'fatal-screen'
    | 'screen-email'
    | 'screen-otp'
    | 'screen-signup'
    | 'screen-dashboard',
  /** Why there is no club here. */
  fatal: { title: '', message: '', mayRetry: false },
  localId: restaurantIn(location),
  restaurant: null as Functions['get_public_local']['answer'][number] | null,
  /** As it was typed; the backend compares addresses in lower case. */
  email: '',
  code: '',
  nombre: '',
  acepta_marketing: false,
  /** The fault in what was typed last, or what came of it. */
  wrong: '',
  note: '',
  member: null as Member | null,
  history: [] as Purchase[],
  historyTotal: 0,
  /** Why purchases are missing that there may be. */
  historyWrong: '',
}

/** `/club/<id>`, or an id among the questions of the address. */
function restaurantIn({ pathname, search }: Pick<Location, 'pathname' | 'search'>) {
  const [app, id] = pathname.split('/').filter(Boolean)
  const asked = new URLSearchParams(search)
  if (app !== 'club' || !id) return asked.get('local_id') || asked.get('localId') || ''
  try {
    return decodeURIComponent(id)
  } catch {
    return id
  }
}
