/** Shown in place of the tables where there are none: a new restaurant's managers find the way to make them. */
import { html, nothing } from 'lit-html'
import { isWall } from '../../../domain/tables.ts'
import { addressOf, panelsFor } from '../panels.ts'
import { session } from '../session.ts'
import { tables } from './live.ts'

export const noTablesHere = () => html`No hay mesas en esta sección.
  ${tables.all().every(isWall) ? wayToTables() : nothing}`

function wayToTables() {
  const isManager = panelsFor(session()?.roles ?? []).some(({ key }) => key === 'admin-panel')
  return isManager
    ? html`<a class="btn btn-primary mt-2" href=${addressOf('admin-panel')}>Preparar el restaurante</a>`
    : 'Se crean en el panel de administración.'
}
