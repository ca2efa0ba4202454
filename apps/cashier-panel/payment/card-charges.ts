/**
 * Card charges on the terminal, as every till knows them: which table is being charged there, and what was paid though nobody
 * owed it any more, such as a bill that was settled in cash after all. The guest gets that back.
 */
import { html } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import { hourAndMinutes } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Read } from '../../shared/backend/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, isBusy, modal, once, openLayer } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { mostrarNotificacion } from '../notice.ts'
import { tellReturned } from './card-terminal.ts'

const chargeColumns = 'id, mesa_id, importe, estado, autorizacion, transaccion, creado_el'
type Charge = Read<'cobros_datafono', typeof chargeColumns>

let undecided: Charge[] = []
let owed: Charge[] = []
let close: (() => void) | undefined

export const undecidedAt = (tableId: string) => undecided.find(({ mesa_id }) => mesa_id === tableId)

/** Money to be given back is told again whenever the page is opened, until somebody has done it. */
export function followCardCharges() {
  backendClient
    .channel('card-charges')
    .onChange({ table: 'cobros_datafono', event: '*', filter: `local_id=eq.${restaurant.id}` }, read)
    .join(status => status === 'SUBSCRIBED' && read())
}

/** By charge: what follows when the card pays although the cashier had given it up. */
const givenUp = new Map<string, () => void>()

export const whenChargedAfterAll = (charge: string, tell: () => void) => void givenUp.set(charge, tell)
export const toldAlready = (charge: string) => void givenUp.delete(charge)

async function readGivenUp() {
  const { data } = await backendClient
    .from('cobros_datafono')
    .select('id, estado')
    .in('id', [...givenUp.keys()])
    .neq('estado', 'descartado')
  for (const { id, estado } of data ?? []) {
    if (estado === 'registrado') givenUp.get(id)?.()
    givenUp.delete(id)
  }
}

const read = oneAtATime(async () => {
  if (givenUp.size) await readGivenUp()
  const { data } = await backendClient
    .from('cobros_datafono')
    .select(chargeColumns)
    .eq('local_id', restaurant.id)
    .in('estado', ['pendiente', 'por_devolver'])
    .order('creado_el')
  if (!data) return
  const now = data.filter(({ estado }) => estado === 'por_devolver')
  const isNews = now.some(({ id }) => !owed.some(charge => charge.id === id))
  undecided = data.filter(({ estado }) => estado === 'pendiente')
  owed = now
  if (!owed.length) close?.()
  else if (isNews && !close)
    close = openLayer(dialog, () => {
      close = undefined
    })
  redraw()
})

const dialog = (close: () => void) =>
  modal({
    title: 'Hay que devolver dinero',
    close,
    body: html`
      <p>
        La tarjeta ha pagado lo que ya no se debía. Devuelve el importe al cliente y márcalo aquí: en el datáfono, o en
        tu cuenta de Stripe si pagó desde el móvil.
      </p>
      <ul class="mt-4 grid gap-3">${owed.map(row)}</ul>`,
    actions: html`<button class="btn btn-xl text-base" @click=${() => close()}>Más tarde</button>`,
  })

function row(charge: Charge) {
  const table = tables.get(charge.mesa_id)
  const time = hourAndMinutes(new Date(charge.creado_el))
  return html`<li class="flex items-center gap-4 rounded-field bg-warning/20 p-4">
    <p class="min-w-0 flex-1">
      <b class="money block text-3xl">${formatPrice(charge.importe)}</b>
      ${table ? `Mesa ${tableLabel(table)} · ` : ''}${time}${howPaid(charge)}
    </p>
    <button class="btn btn-primary btn-xl text-base" ?disabled=${isBusy(charge.id)} @click=${() => giveBack(charge)}>
      ${busyLabel(charge.id, 'Devuelto', 'Guardando…')}
    </button>
  </li>`
}

/** A payment from a phone is named as it is at Stripe. */
const howPaid = ({ autorizacion, transaccion }: Charge) =>
  transaccion?.startsWith('pi_') ? ` · Stripe ${transaccion}` : autorizacion ? ` · Auth: ${autorizacion}` : ''

const giveBack = ({ id }: Charge) =>
  once(id, async () => {
    const { error } = await tellReturned(id)
    if (error) mostrarNotificacion(`No se pudo guardar. ${error.message}`, 'error')
    else await read()
  })
