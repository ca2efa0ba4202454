/** Steps that people take on orders that were sent: optimistic updates, which the service takes by the same rules. */
import {
  type Step,
  type StepChanges,
  type StepOrder,
  stepAsSent,
  takeStep,
} from '../../domain/orders/steps.ts'
import type { Rows } from '../../domain/rows.ts'
import { backendClient } from './backend/index.ts'
import type { BackendError } from './backend/request.ts'
import { serviceTime } from './clock.ts'
import { idempotencyKey } from './idempotency-key.ts'

/** Orders as `liveRows` follows them. */
interface Orders<Row extends StepOrder> {
  show: (
    ids: string[],
    step: (order: Row) => StepChanges | null,
    send: () => Promise<Outcome>,
  ) => Promise<{ done: boolean; error: BackendError | null }>
  get: (id: string) => Row | undefined
}

interface Outcome {
  done: boolean
  error: BackendError | null
  rows?: (Partial<Rows['comandas']> & Pick<Rows['comandas'], 'id' | 'version'>)[]
}

/** Milliseconds after which a step is sent again. */
const patience = 2000

interface Sending {
  /** The step is retried until there is a network. Otherwise the person hears that it failed. */
  patient?: boolean
}

/** `done` says whether it still had something to do there. */
export function stepOn<Row extends StepOrder>(
  orders: Orders<Row>,
  ids: string[],
  step: Step,
  { patient = false }: Sending = {},
) {
  const now = new Date(serviceTime()).toISOString()
  const body = { comandas: ids, paso: stepAsSent(step), clave: idempotencyKey() }
  const send = async (tries = 3): Promise<Outcome> => {
    const { data, error } = await backendClient.functions.invoke('take-step', body)
    const isWorthIt =
      (patient && error?.code === 'network') || (tries > 1 && (error?.inDoubt || error?.code === '40P01'))
    if (error && isWorthIt) {
      if (patient) await new Promise(resolve => setTimeout(resolve, patience))
      return send(tries - 1)
    }
    if (error) return { done: false, error }
    const rows = data.comandas.map(({ comensales, ...changed }) => ({
      ...changed,
      ...(comensales !== null && { datos_cliente: { ...orders.get(changed.id)?.datos_cliente, comensales } }),
    }))
    return { done: data.hecho, error, rows }
  }
  return orders.show(ids, order => takeStep(order, step, now), send)
}
