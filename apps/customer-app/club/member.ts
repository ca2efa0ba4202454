/** The member of the club who is signed in on this phone, as the backend knows the balance now. */
import type { Member } from '../../../domain/club.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { forget, keep, kept } from '../../shared/phone-memory.ts'
import { refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { page } from '../state.ts'

export const club = {
  member: null as Member | null,
  state: 'reading' as 'reading' | 'known' | 'failed',
}

/** The seating at which the member has been signed in. */
let visit: string | undefined

export const readClub = oneAtATime(async () => {
  const { data, error } = await backendClient.rpc('rpc_mi_club')
  if (!error) take(data)
  else if (club.state === 'reading') club.state = 'failed'
  redraw()
})

/** Members who are still signed in on this phone are so at the table from the moment that the club is opened there. */
export async function greetMember() {
  const isHere = visit && visit === page.now.sesion?.id
  if (isHere || !(await signedIn()) || (await enterClub())) await readClub()
  redraw()
}

function take(member: Member | null) {
  club.member = member
  club.state = 'known'
}

async function signedIn() {
  const { data } = await backendClient.auth.getSession()
  return data?.user?.email ? data.user : null
}

/** Signs the member in at this table. Answers what went wrong. */
export async function enterClub() {
  // only the guest knows with whom
  if (page.now.quiza_otros && !(await hasName())) return 'Antes dinos tu nombre.'
  const { full_name, name, nombre } = (await signedIn())?.metadata ?? {}
  const called = [full_name, name, nombre].find(one => typeof one === 'string') as string | undefined
  const { data, error } = await backendClient.rpc('rpc_entrar_club', {
    p_device_id: page.deviceId,
    p_nombre: called,
    p_acepta_marketing: kept(consent) === 'true',
  })
  if (error) return error.message
  // given once: whoever takes it back later is not asked for it again by coming in
  forget(consent)
  await refreshTable()
  visit = page.now.sesion?.id
  take(data)
}

const consent = 'pending_marketing_consent'

export const keepConsent = () => keep(consent, 'true')

export async function leaveClub() {
  forget(consent)
  visit = undefined
  club.member = null
  await backendClient.auth.signOut()
  redraw()
}
