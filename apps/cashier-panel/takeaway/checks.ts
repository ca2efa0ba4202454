/** Validation: what an order still lacks before it can be sent. */
import { shortOfMinimum } from '../../../domain/delivery.ts'
import { formatPrice } from '../../shared/currency.ts'
import { amountIn } from '../../shared/kit/index.ts'
import { wallClock } from './delivery.ts'
import { type Entry, linesOf, type Typed } from './entry.ts'
import { type Asked, changeFor, channelOf, figuresOf, isOfPlatform, isTooFar, kmTo } from './figures.ts'
import { pickUpTime } from './order.ts'

/** The fields that must not stay empty, and what is said when one does. */
export function requiredOf(entry: Entry): Partial<Record<keyof Typed, string>> {
  const list = channelOf(entry)?.campos_requeridos
  if (list?.length === 0) return {}
  const needs = (field: Asked) => !list || list.includes(field)
  // the platform's code stands for its customer, unless the channel asks for both
  const hasCode = list?.includes('codigo') ?? false
  return {
    ...(hasCode && { codigo: 'Introduce el código del pedido' }),
    ...(!hasCode && needs('telefono') && { telefono: 'Introduce el teléfono del cliente' }),
    ...((!hasCode || needs('nombre')) && { nombre: 'Introduce el nombre del cliente' }),
    ...(entry.type === 'Domicilio' && needs('direccion') && { calle: 'Introduce la dirección de entrega' }),
  }
}

/** An hour that was good when the customer called may be over when they call again. */
function isOver({ order, form }: Entry) {
  const wanted = pickUpTime(form.values)
  const { date, time } = wallClock(-5)
  return !order && wanted !== null && wanted < `${date}T${time}`
}

/** In words, when the order is smaller than its zone allows. */
export function belowMinimum(entry: Entry) {
  const { zone, products } = figuresOf(entry)
  const missing = shortOfMinimum(zone, products)
  if (zone && missing)
    return `Pedido por debajo del mínimo de ${formatPrice(zone.pedido_minimo)} para zona "${zone.nombre}". Faltan ${formatPrice(missing)} en productos.`
}

/** The first thing that is missing, and the field where it belongs. */
export function faultOf(entry: Entry): { words: string; field?: keyof Typed } | undefined {
  const lines = linesOf(entry)
  for (const [field, words] of Object.entries(requiredOf(entry)) as [keyof Typed, string][])
    if (!entry.form.values[field].trim()) return { field, words }
  if (isTooFar(entry))
    return {
      field: 'calle',
      words: `Dirección fuera de zona (${kmTo(entry)?.toFixed(2)} km). Sugiere "Para Llevar" al cliente.`,
    }
  if (isOver(entry))
    return { words: `Las ${entry.form.values.hora} ya han pasado. Elige otra hora, o «Ahora».` }
  if (!lines.length) return { words: 'Añade al menos un producto' }
  if (lines.some(line => line.isMenuHeader && !line.subItems.length))
    return {
      words:
        'No se ha podido enviar: el menú no tiene platos seleccionados. Vuelve a abrir el menú y elige los platos de cada pase.',
    }
  const change = entry.type === 'Domicilio' && !isOfPlatform(entry) ? changeFor(entry) : null
  if (change !== null && change < 0)
    return {
      field: 'paga_con',
      words: `Con ${formatPrice(amountIn(entry.form.values.paga_con))} no llega: faltan ${formatPrice(-change)}. Pregunta al cliente con cuánto paga.`,
    }
  // of one that was taken a dish may have run out
  const tooSmall = entry.order ? undefined : belowMinimum(entry)
  if (tooSmall) return { words: tooSmall }
}
