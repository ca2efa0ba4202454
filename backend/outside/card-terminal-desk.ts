/**
 * Charges cards on the restaurants' terminals and registers what they approve: at once, after the till's dialog was closed, or
 * after a start of the service. Each order is followed until the terminal has decided.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { CardOrder, CardTerminal } from './card-terminal.ts'

export interface CardCharge {
  estado: 'pendiente' | 'rechazado' | 'descartado' | 'registrado' | 'por_devolver' | 'devuelto'
  motivo: string | null
  autorizacion: string | null
  transaccion: string | null
  /** As the functions for partial payments answer. */
  cobro: { pago: object; liberada: boolean } | null
}

interface Followed {
  id: string
  referencia: string
  /** Milliseconds since 1970. */
  since: number
}

export type CardDesk = ReturnType<typeof openCardDesk>

/** An order on its way to the terminal is not known there yet. */
const mayBeOnItsWay = 30_000
const soon = 10 * 60_000
const day = 24 * 60 * 60_000

export function openCardDesk(db: Database, terminal: CardTerminal | null) {
  const followed = new Set<string>()
  const closing = new AbortController()

  async function follow(order: Followed) {
    if (!terminal || followed.has(order.id)) return
    followed.add(order.id)
    try {
      while (Date.now() - order.since < day && !(await isDecided(terminal, order))) {
        const wait = Date.now() - order.since < soon ? 1000 : 30_000
        await pause(wait, undefined, { ref: false, signal: closing.signal })
      }
    } catch (error) {
      if (!closing.signal.aborted) throw error
    } finally {
      followed.delete(order.id)
    }
  }

  /** What fails on the way is asked again: the money may have been taken. */
  async function isDecided(terminal: CardTerminal, { id, referencia, since }: Followed) {
    try {
      const { state, authCode = null, transactionId = null, error } = await terminal.outcome(referencia)
      const isLost = state === 'unknown' && Date.now() - since > mayBeOnItsWay
      if (state !== 'approved' && state !== 'declined' && !isLost) return false
      const reason = isLost ? 'El importe no ha llegado al datáfono.' : error
      await db.withAllRights(query =>
        state === 'approved'
          ? query('select private.card_approved($1::text::uuid, $2, $3)', [id, authCode, transactionId])
          : query(
              `update cobros_datafono set estado = 'rechazado', motivo = $2
               where id = $1::text::uuid and estado = 'pendiente'`,
              [id, reason ?? null],
            ),
      )
      return true
    } catch (error) {
      if (!closing.signal.aborted) console.error(`[datáfono] ${referencia}: ${error}`)
      return false
    }
  }

  const read = async (id: string) =>
    (
      await db.withAllRights(query =>
        query<CardCharge>(
          `select estado, motivo, autorizacion, transaccion,
             case when pago_id is not null then private.partial_payment(pago_id) end as cobro
           from cobros_datafono where id = $1::text::uuid`,
          [id],
        ),
      )
    )[0]

  return {
    isTrial: Boolean(terminal?.page),

    /**
     * Puts a payment on the terminal, once under its id, and answers what became of it; after some seconds that it is
     * still waiting. The same call again goes on waiting.
     */
    async charge(id: string, payment: object, shop: Omit<CardOrder, 'reference' | 'amount'>) {
      if (!terminal) throw new RequestError(400, 'no_terminal', 'Este servicio no tiene datáfono.')
      const [made] = await db.withAllRights(query =>
        query<{ referencia: string | null; importe: string }>(
          'select referencia, importe::text from private.note_card_charge($1::text::uuid, $2::text::jsonb)',
          [id, JSON.stringify(payment)],
        ),
      )
      if (made?.referencia) {
        const order = { ...shop, reference: made.referencia, amount: Number(made.importe) }
        await terminal.order(order).catch(error => console.error(`[datáfono] ${made.referencia}: ${error}`))
        follow({ id, referencia: made.referencia, since: Date.now() })
      }
      let charge = await read(id)
      for (let waited = 0; charge.estado === 'pendiente' && waited < 20; waited++) {
        await pause(500)
        charge = await read(id)
      }
      return charge
    },

    /** Takes up what was waiting when the service stopped. */
    async resume() {
      const left = await db.withAllRights(query =>
        query<Followed>(
          `select id::text, referencia, extract(epoch from creado_el)::float * 1000 as since from cobros_datafono
           where estado in ('pendiente', 'descartado') and creado_el > now() - interval '1 day'`,
        ),
      )
      for (const order of left) follow(order)
    },

    close: () => closing.abort(),
  }
}
