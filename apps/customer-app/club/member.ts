/** The member of the club who is signed in on this phone, as the backend knows the balance now. */
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { refreshTable } from '../data.ts'
import { forget, keep, kept } from '../device.ts'
import { page } from '../state.ts'

export interface StampCard {
  id: string
  menu_id: string | null
  menu_nombre: string
  current_stamps: number
  total_redeemed_menus: number
}

export interface Prize {
  id: string
  nombre: string
  descripcion: string
  imagen_url: string
  puntos_coste: number
  /** One that the member has taken before and not used yet. */
  pendiente: string | null
}

interface Member {
  id: string
  nombre: string | null
  email: string
  puntos: number
  saldo_cashback: number
  tarjetas: StampCard[]
  premios: Prize[]
}

export const club = {
  member: null as Member | null,
  state: 'reading' as 'reading' | 'known' | 'failed',
}

/** Whoever is signed in with an e-mail is a member; the first time the backend makes one of that person. */
export const readClub = oneAtATime(async () => {
  const { data, error } = await backendClient.rpc('rpc_mi_club')
  if (error) {
    if (club.state === 'reading') club.state = 'failed'
    return redraw()
  }
  take(data)
  if (!club.member && (await signedIn())) await enterClub()
  redraw()
})

function take(member: unknown) {
  club.member = member as Member | null
  club.state = 'known'
}

async function signedIn() {
  const { data } = await backendClient.auth.getSession()
  return data?.user?.email ? data.user : null
}

/** Signs the member in at this table. Answers what went wrong. */
export async function enterClub() {
  const { full_name, name, nombre } = (await signedIn())?.metadata ?? {}
  const called = [full_name, name, nombre].find(one => typeof one === 'string') as string | undefined
  const { data, error } = await backendClient.rpc('rpc_entrar_club', {
    p_device_id: page.deviceId,
    p_nombre: called,
    p_acepta_marketing: kept(consent) === 'true',
  })
  if (error) return error.message
  take(data)
  await refreshTable()
}

const consent = 'pending_marketing_consent'

export const keepConsent = () => keep(consent, 'true')

export async function leaveClub() {
  forget(consent)
  Object.assign(club, { member: null })
  await backendClient.auth.signOut()
  redraw()
}
