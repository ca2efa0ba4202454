/**
 * How far a new restaurant is on its way to the first order in the kitchen. The database says it, and the page hears of
 * most changes by itself.
 */
import type { Functions } from '../../domain/rows.ts'
import type { Channel } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { page } from './state.ts'

interface Step {
  title: string
  sign: string
  href: string
  isDone: boolean
  /** Says what is still missing. */
  line: string
  /** A restaurant can begin without it. */
  isOptional?: true
}

const closed = 'zv_onboarding_done'

let progress: Functions['primeros_pasos']['answer'][number] | null = null
let following: Channel | undefined

/** Nobody needs them any more who has closed them on this device. */
export const loadFirstSteps = oneAtATime(async () => {
  if (localStorage.getItem(closed)) return
  const { data } = await backendClient.rpc('primeros_pasos', { p_local_id: page.adminLocalId })
  if (data) progress = data[0]
  if (progress && !progress.pedidos) follow()
  else following?.leave()
  redraw()
})

export function closeFirstSteps() {
  localStorage.setItem(closed, '1')
  progress = null
  following?.leave()
  redraw()
}

function follow() {
  if (following) return
  const filter = `local_id=eq.${page.adminLocalId}`
  following = backendClient.channel(`first-steps-${page.adminLocalId}`)
  for (const table of ['categorias', 'productos', 'salones', 'mesas', 'apertura_caja', 'comandas'] as const)
    following.onChange({ table, event: 'INSERT', filter }, loadFirstSteps)
  // printers are set at the stations and tills too
  for (const table of ['kds_stations', 'terminales'] as const)
    following.onChange({ table, filter }, loadFirstSteps)
  following
    .onChange({ table: 'locales', filter: `id=eq.${page.adminLocalId}` }, loadFirstSteps)
    .join(status => status === 'SUBSCRIBED' && loadFirstSteps())
}

/** In the order in which a first evening needs them. */
export function firstSteps(): Step[] {
  if (!progress) return []
  const has = progress
  const floor: Step[] = [
    {
      title: 'Configurar mesas',
      sign: 'table_restaurant',
      href: '#tables',
      isDone: has.mesas,
      line: has.salones ? 'Ya hay un salón: faltan las mesas' : 'Crea salones y mesas',
    },
    {
      title: 'Añadir a tu equipo',
      sign: 'badge',
      href: '#employees',
      isDone: has.camareros_con_pin,
      line: has.camareros
        ? 'Falta el PIN de quien toma los pedidos'
        : 'Un camarero con su PIN toma los pedidos',
    },
  ]
  const taxData: Step = {
    title: 'Poner tus datos fiscales',
    sign: 'receipt_long',
    href: '#settings',
    isDone: has.nif,
    line: 'Sin ellos no hay tickets fiscales ni facturas',
  }
  return [
    {
      title: 'Crear tu carta',
      sign: 'restaurant_menu',
      href: '#menu',
      isDone: has.productos,
      line: has.categorias ? 'Ya hay categorías: faltan los platos' : 'Añade platos y categorías',
    },
    ...(has.sirve_mesas ? floor : []),
    {
      title: 'Conectar impresora',
      sign: 'print',
      href: has.impresoras && !has.impresora ? '#printers/fallos' : '#printers',
      isDone: has.impresora,
      line:
        has.impresoras && !has.impresora
          ? 'Ya hay una impresora: falta su modo ePOS'
          : 'Imprime tickets y comandas',
      isOptional: true,
    },
    // nobody else can set them
    ...(page.isOwnersAccount ? [taxData] : []),
    {
      title: 'Abrir la caja',
      sign: 'lock_open',
      href: '/cashier-panel/index',
      // it is closed again after each shift
      isDone: has.caja_abierta || has.pedidos,
      line: 'Cuenta el efectivo con que empiezas',
    },
    {
      title: 'Hacer una venta',
      sign: 'point_of_sale',
      href: '/cashier-panel/index',
      isDone: has.pedidos,
      line: 'Prueba el TPV',
    },
  ]
}

const missing = () => firstSteps().filter(step => !step.isDone)

/** Where to go on from a view in which a step has just been done, until the first order is there. */
export function nextStep() {
  const here = firstSteps().find(({ href }) => href === `#${page.entry?.key}`)
  return here?.isDone && !progress?.pedidos ? missing().find(step => !step.isOptional) : undefined
}
