/** Which sales rep works in this tab. */
import type { Functions } from '../../domain/rows.ts'
import { consoleSession } from '../shared/console/session.ts'

type Rep = Pick<Functions['check_comercial']['answer'][number], 'id' | 'email' | 'nombre' | 'nivel'>

export const { person: rep, remember, doLogout } = consoleSession<Rep>('zv_comercial')
