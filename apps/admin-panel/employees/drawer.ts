/** An employee's details, and the ways to reach that person. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { busyLabel, openDialog } from '../../shared/kit/index.ts'
import { whatsApp } from '../../shared/whatsapp.ts'
import { openEmpModal } from './form.ts'
import { avatar, dotted, riderStateOf, roleLine, shiftOf, stateOf, vehicleOf } from './looks.ts'
import { deleteEmployee, type Employee, isRider, rolesOf, staff } from './staff.ts'

/**
 * Opens a drawer with the details of one employee and buttons to delete, call, write or edit. The
 * row is looked up in staff when the drawer opens, and an id that is not loaded opens nothing.
 * Deleting closes the drawer if it succeeded or if the row has left the list meanwhile; a deletion
 * that was called off leaves it open. Editing closes the drawer before the form opens, so the
 * details from before the edit do not stay on screen.
 */
export function openEmpDrawer(id: string) {
  const employee = staff.rows?.find(one => one.id === id)
  if (!employee) return
  return openDialog(close => ({
    title: employee.nombre,
    size: 'drawer',
    close,
    body: sheet(employee),
    actions: html`
      <button
        class="btn btn-square btn-lg"
        title="Eliminar"
        aria-label="Eliminar"
        @click=${async () => {
          const isDeleted = await deleteEmployee(id)
          // a colleague may have been quicker
          if (isDeleted || !staff.rows?.some(one => one.id === id)) close()
        }}
      >
        ${busyLabel(id, icon('delete'), '')}
      </button>
      ${employee.telefono ? ways(employee.telefono) : nothing}
      <button
        class="btn btn-primary btn-lg flex-1"
        @click=${() => {
          close()
          openEmpModal(id)
        }}
      >
        ${icon('edit')} Editar
      </button>`,
  }))
}

/**
 * Called with a non-empty number, as the links would otherwise lead nowhere. The chat opens in a
 * new tab, and noopener keeps that page from getting hold of this window.
 */
const ways = (phone: string) => html`
  <a class="btn btn-square btn-lg" title="Llamar" aria-label="Llamar" href="tel:${phone}">${icon('call')}</a>
  <a
    class="btn btn-square btn-lg"
    title="WhatsApp"
    aria-label="WhatsApp"
    href=${whatsApp(phone)}
    target="_blank"
    rel="noopener"
  >${icon('chat')}</a>`

/**
 * Passes the first role for the sign, because roleLine would otherwise look up the whole text:
 * "Camarero,Cajero" matches no entry and would show 👤, whereas "Camarero" gives 🍽️. The words
 * still name both roles.
 */
const sheet = (employee: Employee) => html`
  <div class="grid justify-items-center gap-2 pb-6 text-center">
    ${avatar(employee, 'size-28 text-4xl')}
    <p>${roleLine(employee, rolesOf(employee)[0])}</p>
    <p class="badge badge-lg bg-base-200">${dotted(stateOf(employee))}</p>
  </div>
  <dl class="grid grid-cols-2 gap-4">
    ${fact('Turno', shiftOf(employee))} ${fact('Teléfono', employee.telefono)}
    ${fact('Alta', new Date(employee.created_at).toLocaleDateString('es'))}
    ${
      isRider(employee)
        ? html`${fact('Vehículo', vehicleOf(employee))} ${fact('Estado Rider', riderStateOf(employee)?.[0])}
            ${employee.zona_reparto ? fact('Zona de Reparto', employee.zona_reparto) : nothing}`
        : nothing
    }
  </dl>
  ${
    employee.notas
      ? html`<h3 class="mt-6 font-semibold">📝 Notas internas</h3>
          <p class="wrap-break-word whitespace-pre-line">${employee.notas}</p>`
      : nothing
  }`

/**
 * Null, undefined and an empty string all show a dash, so the grid keeps its cells, unlike the
 * card, which drops such lines.
 */
const fact = (label: string, value?: string | null) => html`
  <div class="min-w-0">
    <dt class="text-sm opacity-75">${label}</dt>
    <dd class="font-medium wrap-break-word">${value || '—'}</dd>
  </div>`
