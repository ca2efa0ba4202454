/** The table whose panel is open. */
import { tables } from '../shared/dining-room/live.ts'
import { page } from './state.ts'

export const selectedTable = () => tables.get(page.tableId)
