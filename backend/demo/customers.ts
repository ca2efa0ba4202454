/** Customers: the club's members with their stamps and prizes, bookings around now, and a gift card. */
import type { Query } from '../server/database/index.ts'
import type { Clock } from './clock.ts'
import { tableId } from './floor.ts'
import { productId, products } from './menu.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'
import { harbourMenu, menuOfTheDay } from './set-menus.ts'

/**
 * In minutes, the unit that the clock takes.
 */
const day = 24 * 60

/**
 * Most fields bear the name of their column and are spread straight into the row; a new field here
 * is therefore inserted too, unless addCustomers takes it out first.
 */
interface Member {
  /**
   * Must be unique, since the id is made from it. Stamp cards, the prize and bookings find the
   * member by this exact text.
   */
  nombre: string
  /**
   * Also the phone of the member's bookings, which look it up here.
   */
  telefono: string
  puntos: number
  saldo_cashback: number
  visitas: number
  total_gastado: number
  /** Days since the last visit. */
  ultima: number
  /**
   * Stored as null when absent, just as is_vip becomes false.
   */
  direccion?: string
  is_vip?: boolean
}

const members: Member[] = [
  {
    nombre: 'Javier Molina',
    telefono: '600 000 401',
    puntos: 2140,
    saldo_cashback: 18.4,
    visitas: 31,
    total_gastado: 1482.5,
    ultima: 4,
    is_vip: true,
  },
  {
    nombre: 'Pilar Ibáñez',
    telefono: '600 000 402',
    puntos: 1310,
    saldo_cashback: 9.75,
    visitas: 19,
    total_gastado: 904.2,
    ultima: 9,
    is_vip: true,
  },
  {
    nombre: 'Andrés Vega',
    telefono: '600 000 403',
    puntos: 640,
    saldo_cashback: 4.2,
    visitas: 9,
    total_gastado: 388.6,
    ultima: 12,
  },
  {
    nombre: 'Familia Reyes',
    telefono: '600 000 313',
    puntos: 420,
    saldo_cashback: 3.1,
    visitas: 7,
    total_gastado: 262.9,
    ultima: 15,
    direccion: 'Calle Ancha 41, 2.º B',
  },
  {
    nombre: 'Marta Gil',
    telefono: '600 000 311',
    puntos: 260,
    saldo_cashback: 1.3,
    visitas: 4,
    total_gastado: 121.4,
    ultima: 20,
  },
  {
    nombre: 'Hugo Serrano',
    telefono: '600 000 406',
    puntos: 95,
    saldo_cashback: 0.5,
    visitas: 2,
    total_gastado: 47.8,
    ultima: 41,
  },
  {
    nombre: 'Beatriz Lara',
    telefono: '600 000 407',
    puntos: 30,
    saldo_cashback: 0,
    visitas: 1,
    total_gastado: 18.9,
    ultima: 73,
  },
]

/**
 * Built from the name alone, so it gives an id even for somebody who is not a member. Bookings
 * check the list before they use it.
 */
export const memberId = (name: string) => idOf('member', name)

/**
 * Names here are not checked against the members: a misspelt one would give a card with the id of
 * nobody.
 */
const stampCards = [
  { member: 'Javier Molina', menu: menuOfTheDay, stamps: 9 },
  { member: 'Pilar Ibáñez', menu: menuOfTheDay, stamps: 6 },
  { member: 'Andrés Vega', menu: harbourMenu, stamps: 3 },
]

/** Minutes from now; those before now are sitting already, or did not come. */
const bookings: [
  minutes: number,
  nombre: string,
  pax: number,
  estado: string,
  mesas: string[],
  notas?: string,
][] = [
  [-100, 'Grupo Náutico', 7, 'sentada', ['10'], 'Cumpleaños: traen vela'],
  [-60, 'Julia Ferrer', 2, 'no_show', ['9']],
  [-5, 'Nerea Campos', 3, 'espera', [], 'Prefieren terraza'],
  [30, 'Andrés Vega', 2, 'confirmada', ['1']],
  [45, 'Helena Prats', 4, 'confirmada', ['9'], 'Alergias: frutos secos | Zona: Comedor'],
  [75, 'Pilar Ibáñez', 6, 'confirmada', ['11'], 'Mesa tranquila'],
  [90, 'Mateo Rubio', 2, 'pendiente', []],
  [120, 'Familia Duarte', 8, 'pendiente', [], 'Zona: Terraza'],
]

/**
 * Members go in before the stamp cards, the prize and the bookings, which carry their ids. Tables,
 * products and set menus are referred to by id as well, and are not created here.
 */
export async function addCustomers(query: Query, clock: Clock) {
  await add(query, 'config_marketing', [
    { local_id: restaurantId, puntos_por_euro: 1, porcentaje_cashback: 3, puntos_meta: 250 },
  ])
  // `ultima` is taken out because the table gets a date instead. The member's first day is set 12
  // days back for each visit: 31 visits, the last 4 days ago, make 4 + 31 × 12 = 376 days. In the
  // email, accents and signs are dropped and spaces become dots, but capitals stay.
  await add(
    query,
    'clientes',
    members.map(({ ultima, direccion, is_vip, ...member }) => ({
      ...member,
      id: memberId(member.nombre),
      local_id: restaurantId,
      email: `${member.nombre
        .normalize('NFD')
        .replace(/[^\w ]/g, '')
        .replace(/ /g, '.')}@clientes.test`,
      direccion: direccion ?? null,
      is_vip: is_vip ?? false,
      acepta_marketing: true,
      ultima_visita: clock.ago(ultima * day),
      creado_el: clock.ago((ultima + member.visitas * 12) * day),
    })),
  )
  // The menu's name is stored beside its id, both from the same set menu, so they match.
  await add(
    query,
    'menu_loyalty_cards',
    stampCards.map(({ member, menu, stamps }) => ({
      customer_id: memberId(member),
      restaurant_id: restaurantId,
      menu_id: menu.id,
      menu_nombre: menu.nombre,
      current_stamps: stamps,
    })),
  )
  // A negative `ago` lies ahead: the prize expires in 30 days. Its points are read from the menu,
  // so they follow the product's cost there, and are 0 if it has none.
  await add(query, 'recompensas_clientes', [
    {
      local_id: restaurantId,
      cliente_id: memberId('Pilar Ibáñez'),
      producto_id: productId('Tarta de queso'),
      fecha_expiracion: clock.ago(-30 * day),
      puntos: products.find(({ nombre }) => nombre === 'Tarta de queso')?.puntos_coste ?? 0,
    },
  ])
  await add(
    query,
    'reservas',
    bookings.map(([minutes, nombre, pax, estado, mesas, notas], place) => {
      // Minutes may be negative, for guests who should be here by now. Date and time come from one
      // call, so a booking that crosses midnight gets the date that goes with its hour.
      const { date, time } = clock.soon(minutes)
      // Only a booking whose name is exactly a member's is linked to one and takes the member's
      // phone. Others have no cliente_id and a phone made from their place in the list: the first
      // gets 600 000 500, the fifth 600 000 504. Reordering the bookings changes those numbers.
      const member = members.find(one => one.nombre === nombre)
      return {
        local_id: restaurantId,
        fecha: date,
        hora: estado === 'espera' ? `${time}:00` : time,
        pax,
        estado,
        cliente_id: member ? memberId(nombre) : null,
        nombre_cliente: nombre,
        telefono_cliente: member?.telefono ?? `600 000 5${String(place).padStart(2, '0')}`,
        notas: notas ?? null,
        mesa_id: mesas.length ? tableId(mesas[0]) : null,
        mesas_ids: mesas.map(tableId),
      }
    }),
  )
  // A card partly spent: 42.5 is left of 60. The negative `ago` puts its expiry 300 days ahead.
  await add(query, 'tarjetas_regalo', [
    {
      local_id: restaurantId,
      codigo: 'RG-DEMO-0001',
      importe_inicial: 60,
      saldo_actual: 42.5,
      comprador_nombre: 'Hugo Serrano',
      comprador_telefono: '600 000 406',
      destinatario_nombre: 'Beatriz Lara',
      fecha_caducidad: clock.ago(-300 * day),
    },
  ])
  // This one gives a product instead of an amount. Its id and its name are written separately, so
  // a change of dessert has to touch both.
  await add(query, 'tarjetas_regalo', [
    {
      local_id: restaurantId,
      codigo: 'TARTA-DEMO',
      tipo_regalo: 'plato_gratis',
      producto_id: productId('Tarta de queso'),
      producto_nombre: 'Tarta de queso',
    },
  ])
  // Ten per cent off, with neither balance nor product; the columns it does not name are left to
  // `add` and the table.
  await add(query, 'tarjetas_regalo', [
    { local_id: restaurantId, codigo: 'DIEZ-DEMO', tipo_descuento: 'percent', valor_descuento: 10 },
  ])
}
