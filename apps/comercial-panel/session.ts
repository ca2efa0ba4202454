/** Which sales rep works in this tab. The record only steers the pages: the backend asks at every call who is signed in. */
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'

type Listed = Functions['check_comercial']['answer'][number]

export interface Rep extends Pick<Listed, 'id' | 'email' | 'nombre' | 'nivel'> {
  /** When it was confirmed, in milliseconds. */
  ts: number
}

const key = 'zv_comercial'

export function rep(): Rep | null {
  try {
    return JSON.parse(sessionStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

export function remember({ id, email, nombre, nivel }: Listed) {
  const rep: Rep = { id, email, nombre, nivel, ts: Date.now() }
  sessionStorage.setItem(key, JSON.stringify(rep))
}

export async function doLogout() {
  sessionStorage.removeItem(key)
  await backendClient.auth.signOut()
  location.replace('login')
}
