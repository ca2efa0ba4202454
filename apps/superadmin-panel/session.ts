/** Who looks at the console. The record only steers the pages: the backend asks at every call who is signed in. */
import { backendClient } from '../shared/backend/index.ts'

export interface Operator {
  id: string
  email: string
  nombre: string
  /** When it was confirmed, in milliseconds. */
  ts: number
}

const key = 'zv_superadmin'

export function operator(): Operator | null {
  try {
    return JSON.parse(sessionStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

export const remember = (operator: Operator) => sessionStorage.setItem(key, JSON.stringify(operator))

export async function doLogout() {
  sessionStorage.removeItem(key)
  await backendClient.auth.signOut()
  location.replace('login')
}
