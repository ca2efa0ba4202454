/** A stored order as it is entered: its customer back in the fields, its lines back in the cart. */
import { addressIn } from '../../../domain/delivery.ts'
import { pricedOptions } from '../../../domain/guest-lines.ts'
import { sumMoney } from '../../../domain/money.ts'
import { hasOneOfEach } from '../../../domain/options.ts'
import { asOrdered } from '../../../domain/orders/as-ordered.ts'
import type { CustomerBag, OrderLine } from '../../../domain/orders/order-line.ts'
import { quantityOf, unitPrice, weighedPrice } from '../../../domain/orders/prices.ts'
import { noteOf, wishesIn } from '../../../domain/orders/readers.ts'
import { inField } from '../../../domain/typed-number.ts'
import { country } from '../../shared/currency.ts'
import type { CartLine, ProductLine } from '../../shared/dining-room/cart-lines.ts'
import type { ModifierGroup, Product } from '../../shared/dining-room/records.ts'
import { optionsOf, productWith } from '../../shared/dining-room/restaurant.ts'
import { type Entry, newEntry, type StoredOrder } from './entry.ts'

export function entryOf(order: StoredOrder): Entry {
  const bag = order.datos_cliente
  const [fecha, hora] = hourIn(bag.hora_recogida)
  const entry = newEntry(
    order.tipo === 'Domicilio' ? 'Domicilio' : 'Para Llevar',
    {
      fecha,
      hora,
      telefono: text(bag.telefono),
      // a platform's code may stand in its place, and is nobody's name
      nombre: bag.nombre === bag.codigo_pedido ? '' : text(bag.nombre),
      email: text(bag.email),
      codigo: text(bag.codigo_pedido),
      notas_pedido: text(bag.notas_pedido),
      ...addressIn(bag.direccion, bag.direccion_formato, country()),
      notas_reparto: text(bag.notas_reparto),
      descuento: text(bag.descuento_pct),
      propina: text(bag.propina),
      paga_con: text(bag.cambio_de),
    },
    order,
  )
  const { direccion_lat: lat, direccion_lng: lng, direccion_formato: formatted } = bag
  return Object.assign(entry, {
    channel: bag.canal_reparto ?? null,
    zone: bag.zona_reparto ?? null,
    place: lat && lng && formatted ? { lat, lng, formatted, place_id: null } : null,
    client: bag.client_id
      ? { id: bag.client_id, nombre: text(bag.nombre), telefono: text(bag.telefono), email: text(bag.email) }
      : null,
    paysRider: bag.metodo_pago_cliente ?? 'Efectivo',
  })
}

const text = (value: string | number | null | undefined) =>
  value ? (typeof value === 'number' ? inField(value) : value) : ''

function hourIn(pickUp: CustomerBag['hora_recogida']) {
  const [day, hour] = pickUp?.includes('T') ? pickUp.split('T') : ['', pickUp ?? '']
  return [day, hour.slice(0, 5)]
}

// ---------------------------------------------------------------- lines

export function cartOf(items: OrderLine[]): CartLine[] {
  const menus = new Set<string>()
  return asOrdered(items).flatMap((line, _place, all): CartLine[] => {
    const id = line.es_menu ? line.parent_menu_id : undefined
    if (!id) return [productLine(line)]
    if (menus.has(id)) return []
    menus.add(id)
    return [
      menuLine(
        id,
        all.filter(one => one.parent_menu_id === id),
      ),
    ]
  })
}

function menuLine(id: string, subItems: OrderLine[]): CartLine {
  const [{ menu_nombre = 'Menú', menu_id }] = subItems
  return {
    id,
    nombre: menu_nombre,
    menu_id,
    cantidad: 1,
    isMenuHeader: true,
    subItems,
    precio_base: sumMoney(subItems.map(unitPrice)),
    quantity: 1,
    course: 1,
  }
}

/** Its name, price and note are those of the order, whatever the menu says by now. */
function productLine(line: OrderLine): ProductLine {
  const { options, words } = wishesIn(line)
  // as the till writes them: then its size stays when the note goes
  const areApart = [...options.map(({ nombre }) => nombre), ...words].join(' | ') === noteOf(line)
  return {
    product: { ...blankProduct, ...productWith(line.producto_id), ...ownOf(line) },
    quantity: quantityOf(line),
    course: line.pase ?? 1,
    modifiers: areApart ? options : [],
    note: areApart ? words.join(' | ') : noteOf(line),
    _precioOverride: unitPrice(line),
    _stored: line,
  }
}

const ownOf = ({ producto_id, nombre, categoria_id, estacion_id, estaciones_ids }: OrderLine) => ({
  id: (producto_id ?? null) as string,
  nombre,
  categoria_id: categoria_id ?? null,
  estacion_id: estacion_id ?? null,
  estaciones_ids: estaciones_ids ?? [],
})

const blankProduct: Omit<Product, 'id' | 'nombre'> = {
  precio_base: 0,
  imagen_url: '',
  categoria_id: null,
  estacion_id: null,
  estaciones_ids: [],
  modificadores_ids: [],
  activo: true,
  solo_menus: false,
  precio_tipo: 'fijo',
  precio_por_kg: null,
  unidad_peso: null,
}

// ---------------------------------------------------------------- the same once more

export interface DishAgain {
  line: ProductLine
  /** False where nobody can tell any more how it was: an option has gone or has another name, or the order is too old to say it. */
  isClear: boolean
  /** Its options and its note, as the kitchen read them. */
  before: string
}

/** Products that are still on the menu, at today's prices. Set menus change, and are put together anew. */
export const orderedAgain = (items: OrderLine[]): DishAgain[] =>
  asOrdered(items).flatMap(stored => {
    const product = stored.es_menu ? undefined : productWith(stored.producto_id)
    if (!product || product.activo === false || product.solo_menus) return []
    const { options, words } = wishesIn(stored)
    const grams = product.precio_tipo === 'peso' ? Number.parseInt(words.shift() ?? '', 10) : 0
    const groups = grams ? [] : optionsOf(product)
    const modifiers = pricedOptions(groups, options)
    const isOld = !stored.opciones && groups.length > 0 && words.length > 0
    const line = {
      product,
      quantity: quantityOf(stored),
      course: 1,
      note: words.filter(word => !isOld || !isOptionOf(groups, word)).join(' | '),
      modifiers,
      ...(grams && { _pesoGramos: grams, _precioOverride: weighedPrice(product, grams) }),
    }
    const isClear = !isOld && modifiers.length === options.length && hasOneOfEach(groups, modifiers)
    return { line, isClear, before: noteOf(stored).replaceAll(' | ', ' · ') }
  })

/** Options of an old order are chosen anew; whatever else its note says is kept, as it may be an allergy. */
const isOptionOf = (groups: ModifierGroup[], word: string) =>
  groups.some(({ opciones }) => opciones.some(({ nombre }) => ingredient(nombre) === ingredient(word)))

/** "Cebolla" may have been "Sin cebolla" all along. */
const ingredient = (name: string) => name.trim().toLowerCase().replace(/^sin /, '')
