/** An employee at a glance. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { busyLabel } from '../../shared/kit/index.ts'
import { openEmpDrawer } from './drawer.ts'
import { openEmpModal } from './form.ts'
import { shareEmpInvite } from './invite.ts'
import { avatar, dotted, riderStateOf, roleLine, type State, shiftOf, stateOf, vehicleOf } from './looks.ts'
import { deleteEmployee, type Employee, isRider } from './staff.ts'

/**
 * Draws the card of one employee, with the words and colours taken from looks.ts. The whole card
 * opens the drawer, because the name's button stretches an invisible layer over the article, which
 * is positioned for that purpose. The footer is positioned too and comes later, so its buttons lie
 * above that layer and get their own clicks. Vehicle and route state are drawn just for riders,
 * and state and line leave out what is not known.
 */
export const employeeCard = (employee: Employee) => html`
  <article class="card relative h-full gap-3 bg-base-100 p-4 hover:bg-base-100/70">
    <div class="flex items-center gap-3">
      ${avatar(employee, 'size-14 text-xl')}
      <div class="min-w-0 flex-1">
        <h2 class="text-lg leading-snug font-semibold">
          <button
            class="max-w-full truncate text-left after:absolute after:inset-0 after:rounded-box"
            title=${employee.nombre}
            @click=${() => openEmpDrawer(employee.id)}
          >
            ${employee.nombre}
          </button>
        </h2>
        <p class="truncate text-sm">${roleLine(employee)}</p>
      </div>
    </div>
    <ul class="grid flex-1 content-start gap-1 text-sm [&_.status]:mx-1.5">
      ${state(stateOf(employee))} ${line('schedule', shiftOf(employee))} ${line('call', employee.telefono)}
      ${isRider(employee) ? [line('two_wheeler', vehicleOf(employee)), state(riderStateOf(employee))] : nothing}
    </ul>
    <footer class="relative flex flex-wrap gap-2">
      <button class="btn flex-1" @click=${() => openEmpModal(employee.id)}>${icon('edit')} Editar</button>
      <button
        class="btn flex-auto px-3 whitespace-nowrap"
        title="Enviar acceso por WhatsApp"
        aria-label="Enviar acceso por WhatsApp"
        @click=${() => shareEmpInvite(employee.nombre, employee.telefono ?? '')}
      >
        ${icon('chat')} Enviar acceso
      </button>
      <button
        class="btn btn-square"
        title="Eliminar"
        aria-label="Eliminar: ${employee.nombre}"
        @click=${() => deleteEmployee(employee.id)}
      >
        ${busyLabel(employee.id, icon('delete'), '')}
      </button>
    </footer>
  </article>`

/**
 * A rider whose estado_rider is null has no entry in the table of looks.ts, so undefined arrives
 * here and the bullet is dropped.
 */
const state = (known?: State) => (known ? html`<li>${dotted(known)}</li>` : nothing)

/**
 * Null and the empty string both draw nothing. vehicleOf gives an empty string when neither
 * vehicle nor plate is filled in, which would otherwise leave an icon without words.
 */
const line = (sign: string, words: string | null) =>
  words
    ? html`<li class="flex items-center gap-2">${icon(sign, 'opacity-60')}<span class="truncate">${words}</span></li>`
    : nothing
