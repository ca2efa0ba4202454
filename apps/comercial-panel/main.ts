/**
 * The sales reps' own panel: their restaurants, these restaurants' support tickets, set-up jobs, settlements and the
 * contract. One on leave keeps the settlements and the contract.
 */
import '../shared/confirm.ts'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { __zvInstallAuthSync, _zvAuthOpts } from '../shared/backend/tab-sign-in.ts'
import { showView, startConsole } from '../shared/console/index.ts'
import { publish } from '../shared/handlers.ts'
import { clients, impersonate } from './clients.ts'
import { commissions } from './commissions.ts'
import { banner, contractView, readContract } from './contract/index.ts'
import { dashboard } from './dashboard.ts'
import { doLogout, isOnLeave, leaveWhenSignedOut, rep } from './session.ts'
import { loadSetups, setups } from './setups.ts'
import { followTickets, tickets } from './tickets.ts'

const person = rep()
if (person) start(person)
else location.replace('login')

async function start(person: NonNullable<ReturnType<typeof rep>>) {
  Object.assign(globalThis, { backendClient: await connectBackend(_zvAuthOpts()) })
  __zvInstallAuthSync(backendClient)
  const { data: signIn } = await backendClient.auth.getSession()
  if (!signIn) return doLogout()
  leaveWhenSignedOut()
  const isAway = (await isOnLeave()) ?? false
  const own = [commissions, contractView]
  startConsole({
    label: 'Comercial',
    views: isAway ? own : [dashboard, clients, tickets, setups, ...own],
    person,
    leave: doLogout,
    // put on leave or back since then, the rep gets the views that are left
    entered: async () => (await isOnLeave()) === !isAway && location.reload(),
    notice: banner,
  })
  publish({ showView, doLogout, impersonate })
  readContract()
  if (isAway) return showView(commissions.key)
  showView(dashboard.key)
  loadSetups()
  followTickets()
}
