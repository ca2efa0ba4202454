/** Takes a step with orders that were sent: finds what the person saw in them as they stand now, by the rules of the pages. */
import type { SteppedOrder } from '../../domain/http-functions/steps.ts'
import { isWaitingDessert } from '../../domain/orders/line-changes.ts'
import { placeOf } from '../../domain/orders/seen-line.ts'
import { rolesFor, type Step, type StepOrder, takeStep } from '../../domain/orders/steps.ts'
import { type SetMenu, surchargeOfDessert } from '../../domain/set-menus/menu.ts'
import { type Query, turnOf } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

/**
 * Locks the asked orders, applies one step to them and answers with how they stand afterwards. The
 * key that comes with a step is looked up first, so a step that was already taken is reported as
 * done and not applied again. Otherwise atMenuPrice puts the menu's surcharge into a dessert step,
 * store writes what takeStep changes and notes the key, and standing reads the orders back.
 */
type Locked = StepOrder & { local_id: string }

export default httpFunction('take-step', async ({ comandas, paso, clave }, caller, { db }) =>
  db.withAllRights(async query => {
    // Which roles may act depends on the kind of step. This comes before any order is locked, and
    // the restaurants it returns bound the search for the key.
    const restaurants = await mustWorkWith(query, caller, comandas, rolesFor[paso.que])
    const ids = `{${comandas}}`
    // Locking in the order of the ids keeps two requests with the same orders from blocking each
    // other for good. The key is looked up only after this: a repeat that had to wait here then
    // finds what the first request noted, under the default isolation of Postgres.
    const orders = await query<Locked>(
      `select id::text, local_id::text, mesa_id::text, estado, pagado, items, urgente, datos_cliente
       from public.comandas where id = any ($1::text::uuid[]) order by id for no key update`,
      [ids],
    )
    const [known] = await query(
      'select from private.steps_taken where local_id = any ($1::text::uuid[]) and clave = $2::text::uuid',
      [`{${restaurants}}`, clave],
    )
    // A step that had nothing to do answers false and leaves no key, so sending it again tries it
    // afresh.
    const isDone =
      known !== undefined || (await store(query, orders, await atMenuPrice(query, orders, paso), clave))
    return { hecho: isDone, comandas: await standing(query, ids) }
  }, turnOf(caller)),
)

/** Answers whether the step had something to do. */
async function store(query: Query, orders: Locked[], step: Step, clave: string) {
  // One moment for all orders of the step, however many there are.
  const now = new Date().toISOString()
  const changed = orders.flatMap(order => {
    const changes = takeStep(order, step, now)
    return changes ? [{ order, changes }] : []
  })
  // Fields that are missing in the changes are filled from the row itself: changes with only items
  // leave estado and the other columns as they were.
  for (const { order, changes } of changed)
    await query(
      `update public.comandas o set (items, estado, urgente, datos_cliente, ultimo_pase_marchado, ultimo_pase_marchado_el,
         kds_archivada) = (select items, estado, urgente, datos_cliente, ultimo_pase_marchado, ultimo_pase_marchado_el,
         kds_archivada from jsonb_populate_record(o, $2::text::jsonb)) where id = $1::text::uuid`,
      [order.id, JSON.stringify(changes)],
    )
  // Noted once per step, under the restaurant of the first changed order. The lookup searches all
  // restaurants of the request, so it is found there.
  if (changed.length)
    await query('select private.note_step($1::text::uuid, $2::text::uuid)', [
      changed[0].order.local_id,
      clave,
    ])
  return changed.length > 0
}

/** The surcharge of a dessert comes from the menu, not from the page. */
async function atMenuPrice(query: Query, orders: Locked[], step: Step): Promise<Step> {
  if (step.que !== 'postre') return step
  const { plato, postre } = step
  const order = orders.find(({ id }) => id === plato.comanda_id)
  const line = order?.items[placeOf(order.items, plato, isWaitingDessert)]
  // somebody was faster
  if (!order || !line) return step
  // The id is compared as text, so an empty or malformed one matches no menu instead of failing as
  // a uuid. The menu must also belong to the order's restaurant.
  const [{ menu }] = await query<{ menu: SetMenu | null }>(
    `select private.whole_menu((select id from public.menus where id::text = $1 and local_id = $2::text::uuid)) as menu`,
    [line.menu_id ?? '', order.local_id],
  )
  // A surcharge of 0 is valid, hence the comparison with undefined. The error comes before store
  // has written anything.
  const suplemento = menu ? surchargeOfDessert(menu, line.menu_pase_id ?? '', postre) : undefined
  if (suplemento === undefined)
    throw new RequestError(409, 'menu_changed', 'Ese postre ya no está en el menú. Elige otro.')
  return { ...step, postre: { ...postre, suplemento } }
}

/**
 * Runs after the updates in the same transaction turn, so it shows their result. Of datos_cliente
 * only the number under comensales is passed on.
 */
async function standing(query: Query, ids: string) {
  const [{ orders }] = await query<{ orders: SteppedOrder[] }>(
    `select coalesce(jsonb_agg(o), '[]') as orders from (
       select id, version, estado, items, total, urgente, ultimo_pase_marchado, ultimo_pase_marchado_el, kds_archivada,
         por_servir, en_espera, en_cocina_el, ultimo_plato_el, listo_el, impresa, private.number_in(datos_cliente, 'comensales') as comensales
       from public.comandas where id = any ($1::text::uuid[])) o`,
    [ids],
  )
  return orders
}
