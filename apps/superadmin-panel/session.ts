/** Which operator looks at the console. */
import { consoleSession } from '../shared/console/session.ts'

interface Operator {
  id: string
  email: string
  nombre: string
}

export const {
  person: operator,
  remember,
  doLogout,
  leaveWhenSignedOut,
} = consoleSession<Operator>('zv_superadmin')
