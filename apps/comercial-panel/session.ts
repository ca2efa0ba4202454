/** Which sales rep works in this tab. */
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { consoleSession } from '../shared/console/session.ts'

type Rep = Pick<Functions['check_comercial']['answer'][number], 'id' | 'email' | 'nombre' | 'nivel'>

export const { person: rep, remember, doLogout, leaveWhenSignedOut } = consoleSession<Rep>('zv_comercial')

/** Then only the settlements and the contract are left. Undefined when the backend cannot be reached. */
export async function isOnLeave() {
  const { data } = await backendClient.rpc('check_comercial', { p_email: rep()?.email ?? '' })
  return data?.[0] && data[0].activo === false
}
