/** Opens the register with its counted float. */
import { html } from 'lit-html'
import { dateAndTime } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import {
  busyLabel,
  choice,
  type Form,
  isBusy,
  newForm,
  once,
  openDialog,
  text,
  toggle,
} from '../../shared/kit/index.ts'
import { session } from '../../shared/session.ts'
import { device, nameTerminal } from '../device.ts'
import { mostrarNotificacion } from '../notice.ts'
import { _syncTerminalToBackend } from '../printing/terminal.ts'
import { counted, countPanel, newCount, pieces, press } from './count.ts'
import { abrirCajonMonedero } from './drawer.ts'
import { cashSession, checkAperturaCaja, type Opening } from './session.ts'

/** Whether tables can be served; whoever tries while the register is closed is led to its opening. */
export function isRegisterOpen() {
  // while nobody can say, the guests do not wait
  if (cashSession.opening || !cashSession.isKnown) return true
  alert('¡Caja cerrada! Debes realizar la apertura para empezar a trabajar.')
  openAperturaModal()
  return false
}

// ---------------------------------------------------------------- the dialog

interface Entries {
  cajero: string
  terminal: string
  principal: boolean
}

const count = newCount('0')
/** The form keeps who opened last on this page. */
let form: Form<Entries> | undefined
let terminals: string[] | undefined
let isOpen = false

export async function openAperturaModal() {
  if (isOpen) return
  isOpen = true
  form ??= newForm('apertura', { cajero: session()?.nombre ?? '', terminal: '', principal: false })
  form.values.terminal = device.terminal ?? ''
  press(count, 'clear')
  readTerminals(form)
  await openDialog(close => dialog(form as Form<Entries>, close))
  isOpen = false
}

/** A restaurant that has none yet begins with "Caja 1". */
async function readTerminals({ values }: Form<Entries>) {
  terminals = undefined
  const { data, error } = await backendClient
    .from('terminales')
    .select('nombre')
    .eq('local_id', restaurant.id)
    .eq('activo', true)
    .byName()
  // a second "Caja 1" would count the money of the first
  if (error) return void (isOpen && setTimeout(() => form && readTerminals(form), 2000))
  terminals = data.length ? data.map(({ nombre }) => nombre) : [device.terminal ?? 'Caja 1']
  if (!terminals.includes(values.terminal)) values.terminal = terminals[0]
  redraw()
}

const dialog = (form: Form<Entries>, close: () => void) => ({
  title: 'Apertura de Caja',
  size: 'full' as const,
  close,
  body: html`<div class="grid gap-5">
    <div class="grid items-end gap-4 sm:grid-cols-3">
      ${text(form, 'cajero', { label: 'Cajero', capitals: 'words', most: 60 })}
      ${
        terminals
          ? choice(form, 'terminal', {
              label: 'Terminal',
              options: Object.fromEntries(terminals.map(name => [name, name])),
            })
          : html`<p class="min-h-11 content-center">Cargando cajas...</p>`
      }
      ${toggle(form, 'principal', { label: 'Terminal Principal', hint: 'Guarda el efectivo que cobran los camareros' })}
    </div>
    ${countPanel(count)}
  </div>`,
  actions: html`
    <button class="btn btn-xl mr-auto" type="button" @click=${abrirCajonMonedero}>Abrir Cajón</button>
    <button
      class="btn btn-primary btn-xl"
      type="button"
      ?disabled=${!terminals}
      aria-busy=${isBusy('opening')}
      @click=${() => once('opening', async () => (await confirmarAperturaCaja(form.values)) && close())}
    >
      ${busyLabel('opening', 'Confirmar Apertura', 'Abriendo…')}
    </button>`,
})

// ---------------------------------------------------------------- the opening

/** Opens the register; true when one is open now, by this till or by another one. */
async function confirmarAperturaCaja({ cajero, terminal, principal }: Entries) {
  nameTerminal(terminal)
  await _syncTerminalToBackend()
  const { data, error } = await backendClient
    .from('apertura_caja')
    .insert({
      local_id: restaurant.id,
      fondo_caja: counted(),
      activa: true,
      cajero_nombre: cajero.trim() || 'Cajero',
      terminal_id: terminal,
      device_id: device.id,
      es_principal: principal,
      conteo_apertura: pieces,
    })
    .select()
    .single()
  await checkAperturaCaja()
  if (data) {
    mostrarNotificacion(
      `✅ Caja abierta — ${terminal}${principal ? ' (Principal)' : ''} — ${data.cajero_nombre}`,
      'success',
    )
    return true
  }
  const { opening } = cashSession
  // one register a terminal: somebody else has opened it, or this page did and heard no answer
  if (opening) {
    alert(adopted(opening))
    return true
  }
  alert(`Error al abrir la caja: ${error.message}`)
  return false
}

const adopted = ({ terminal_id, abierto_el }: Opening) =>
  `ℹ️ Ya había una caja abierta para "${terminal_id}" (abierta el ${dateAndTime(new Date(abierto_el))}). ` +
  'La hemos recuperado en lugar de abrir una nueva.'
