/** Stores an order once, whatever becomes of the answers, and tells how it differs from what its sender sees. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { unitPrice } from '../../domain/orders/prices.ts'
import { courseOf, noteOf } from '../../domain/orders/readers.ts'
import { type Comparison, compareWithStored } from '../../domain/orders/stored-order.ts'
import type { NewRows, Rows } from '../../domain/rows.ts'
import { backendClient } from './backend/index.ts'
import type { BackendError } from './backend/request.ts'
import { formatPrice } from './currency.ts'
import { idempotencyKey } from './idempotency-key.ts'

/** `idempotency_key` stays the same until the order is stored. */
type NewOrder = NewRows['comandas'] & { items: OrderLine[]; idempotency_key: string }

type Stored = (Comparison & { order: Rows['comandas']; error: null }) | { order: null; error: BackendError }

/**
 * An order that an earlier try has stored already comes back as it stands now, with what it lacks: the sender may have
 * changed the order since, and others what is stored.
 */
export async function storeOrder(order: NewOrder): Promise<Stored> {
  const insert = () => backendClient.from('comandas').insert(order).select().single()
  const first = await insert()
  const { data, error } = first.error?.inDoubt ? await insert() : first
  if (data) return { order: data, missing: [], unasked: [], error: null }
  if (error.code === 'network') return { order: null, error }
  const { data: known, error: unread } = await backendClient
    .from('comandas')
    .select()
    .eq('local_id', order.local_id)
    .eq('idempotency_key', order.idempotency_key)
    .maybeSingle()
  if (!known) return { order: null, error: unread ?? error }
  if (order.urgente && !known.urgente) {
    const { error: refusal } = await backendClient.functions.invoke('take-step', {
      comandas: [known.id],
      paso: { que: 'urgente', urgente: true },
      clave: idempotencyKey(),
    })
    if (refusal) return { order: null, error: refusal }
  }
  return { order: known, ...compareWithStored(order.items, known), error: null }
}

// ---------------------------------------------------------------- in words

/** The kitchen's differences from what the person sees, and what to do; empty when there are none. */
export function differencesInWords({ missing, unasked }: Comparison) {
  const changed = missing.some(({ instead }) => instead)
  const facts = [
    ...missing.map(({ line, instead }) =>
      instead
        ? `${line.nombre} ${wishes(line, instead)}: en cocina está ${wishes(instead, line)}.`
        : `${line.nombre}: no está en cocina.`,
    ),
    ...unasked.map(({ nombre }) => `${nombre}: está en cocina, aunque ya no lo pides.`),
  ]
  if (!facts.length) return ''
  return [
    '⚠️ Cocina no tiene el pedido como lo ves:',
    [...new Set(facts)].map(fact => `${facts.filter(other => other === fact).length}x ${fact}`).join('\n'),
    [
      (changed || unasked.length) && 'Borra del historial lo que ya no vale.',
      missing.length && 'Envía lo que falta.',
    ]
      .filter(Boolean)
      .join(' '),
  ].join('\n\n')
}

/** Differences between a dish and the same one as it stands elsewhere. */
function wishes(line: OrderLine, other: OrderLine) {
  const note = noteOf(line)
  const said = [
    courseOf(line) !== courseOf(other) && `en el pase ${courseOf(line)}º`,
    note !== noteOf(other) && (note ? `con «${note}»` : 'sin nota'),
  ].filter(Boolean)
  return said.join(', ') || `a ${formatPrice(unitPrice(line))}`
}
