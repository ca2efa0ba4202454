/** The views of the console, in the order of the menu. */
import type { ConsoleView } from '../shared/console/index.ts'
import { supportChats } from './chats/index.ts'
import { contractsView } from './contracts/index.ts'
import { dashboard } from './dashboard/index.ts'
import { health } from './health/index.ts'
import { notices } from './notices/index.ts'
import { pipeline } from './pipeline/index.ts'
import { comerciales } from './reps/index.ts'
import { directory } from './restaurants/index.ts'

/**
 * Importing a view does not add it; it has to stand in this list. The declared type has each entry
 * checked here against what the console expects of a view.
 */
export const views: ConsoleView[] = [
  dashboard,
  directory,
  health,
  pipeline,
  supportChats,
  comerciales,
  contractsView,
  notices,
]
