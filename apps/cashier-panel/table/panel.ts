/** The panel of the open table: its bill, and what can be done with it. */
import { html, nothing } from 'lit-html'
import { selectedTable } from '../table-at-hand.ts'

export const tablePanel = () => {
  const table = selectedTable()
  return table ? html`<aside class="w-96 bg-base-100 p-4">Mesa ${table.numero_mesa}</aside>` : nothing
}
