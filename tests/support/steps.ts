/** Somebody at work takes a step with an order that was sent, as the pages do. */
import { randomUUID } from 'node:crypto'
import takeStep from '../../backend/functions/take-step.ts'
import type { Caller } from '../../backend/server/database/index.ts'
import type { Service } from '../../backend/server/server.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { type Step, stepAsSent } from '../../domain/orders/steps.ts'

export const take = (
  { ground }: Service,
  caller: Caller,
  ids: string[],
  step: Step,
  clave: string = randomUUID(),
) => takeStep({ comandas: ids, paso: stepAsSent(step), clave }, caller, ground)

/** One unit of the dish with this name goes off the bill. */
export const takeOff = (
  service: Service,
  caller: Caller,
  id: string,
  line: OrderLine,
  menus_enteros = true,
) =>
  take(service, caller, [id], {
    que: 'quitar',
    platos: [{ comanda_id: id, position: 0, line }],
    menus_enteros,
  })
