/**
 * The console of those who run the service. They see every restaurant, so every right is checked in the backend.
 *
 *   session.ts   who is signed in
 *   views.ts     the views, each in a folder of its own
 */
import '../shared/debug-console.ts'
import '../shared/confirm.ts'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { __zvInstallAuthSync } from '../shared/backend/tab-sign-in.ts'
import { showView, startConsole } from '../shared/console/index.ts'
import { publish } from '../shared/handlers.ts'
import { loadContratos } from './contracts/index.ts'
import { loadOperatorDashboard } from './dashboard/index.ts'
import { doLogout, leaveWhenSignedOut, operator } from './session.ts'
import { views } from './views.ts'

const person = operator()
if (person) start(person)
else location.replace(`login${location.hash}`)

async function start(person: NonNullable<ReturnType<typeof operator>>) {
  Object.assign(globalThis, { backendClient: await connectBackend() })
  __zvInstallAuthSync(backendClient)
  startConsole({ label: 'Admin', views, person, leave: doLogout })
  publish({ showView, doLogout })
  loadContratos()
  const { data: signIn } = await backendClient.auth.getSession()
  if (!signIn) {
    console.warn('[ZV Superadmin] sin sesión')
    return doLogout()
  }
  leaveWhenSignedOut()
  // a link may name the view; the one of a mail about a new password names none
  if (!showView(location.hash.slice(1) || 'dashboard')) loadOperatorDashboard()
}
