/**
 * Charges cards on the restaurants' terminals and registers what they approve: at once, after the till's dialog was closed, or
 * after a start of the service. Each order is followed until the terminal has decided.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Functions } from '../../domain/rows.ts'
import type { CardOrder, CardTerminal } from '../outside/terminal-orders.ts'
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Job } from './run.ts'

interface CardCharge {
  estado: 'pendiente' | 'rechazado' | 'descartado' | 'registrado' | 'por_devolver' | 'devuelto'
  motivo: string | null
  autorizacion: string | null
  transaccion: string | null
  /** As the functions for partial payments answer. */
  cobro: Functions['rpc_cobrar_lineas']['answer'] | null
}

export type CardDesk = ReturnType<typeof openCardDesk>

export function openCardDesk(db: Database, terminal: CardTerminal | null) {
  const job: Job = {
    name: 'datáfono',
    every: 1000,
    due: 'private.card_charges_to_ask()',
    together: 50,
    async work(id) {
      const [charge] = await db.withAllRights(query =>
        query<{ referencia: string; is_new: boolean }>(
          `select referencia, creado_el > now() - interval '30 seconds' as is_new
           from cobros_datafono where id = $1::text::uuid`,
          [id],
        ),
      )
      if (!terminal || !charge) return
      const {
        state,
        authCode = null,
        transactionId = null,
        error,
      } = await terminal.outcome(charge.referencia)
      // one that is on its way to the terminal is not known there yet
      const isLost = state === 'unknown' && !charge.is_new
      if (state !== 'approved' && state !== 'declined' && !isLost) return
      const reason = isLost ? 'El importe no ha llegado al datáfono.' : (error ?? null)
      await db.withAllRights(async query => {
        if (state === 'approved')
          await query('select private.card_approved($1::text::uuid, $2, $3)', [id, authCode, transactionId])
        else
          await query(
            `update cobros_datafono set estado = 'rechazado', motivo = $2
             where id = $1::text::uuid and estado = 'pendiente'`,
            [id, reason],
          )
        await query('delete from private.card_questions where charge = $1::text::uuid', [id])
      })
    },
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
     * Puts a payment on the terminal and answers what became of it; after some seconds that it is still waiting. Idempotent by
     * its id: the same call again goes on waiting.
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
      }
      let charge = await read(id)
      for (let waited = 0; charge.estado === 'pendiente' && waited < 20; waited++) {
        await pause(500)
        charge = await read(id)
      }
      return charge
    },

    job,
  }
}
