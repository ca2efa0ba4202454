/** The restaurant itself: its owner, its settings and the people who work there. */
import type { Query } from '../server/database/index.ts'
import { hashOf, isPassword } from '../server/sign-in/password-hash.ts'
import { monthsAgo } from './clock.ts'
import { add, idOf } from './rows.ts'

/**
 * A constant rather than a value from idOf. The demo's rows carry it as local_id, and the PIN and
 * sign-in queries below select by it.
 */
export const restaurantId = '11111111-1111-4111-8111-111111111111'
/**
 * Only a hash of the password is stored. shareDoors and shutDoors test that hash against this
 * value to tell whether somebody has chosen another password, so after a change here they take a
 * database with the former one for such a case.
 */
export const owner = { email: 'demo@zantivo.test', password: 'demo-1234' }
/**
 * The master PIN belongs to no employee; the others are handed out in the staff list. They must
 * all differ, because openDoors skips a PIN whose hash the restaurant already has.
 */
export const pins = { master: '1111', waiter: '2222', kitchen: '3333', cashier: '4444', rider: '5555' }

/**
 * The seven days share one hours object, not copies of it. That does no harm while the result is
 * only written out as JSON, but changing one day in place would change them all. The keys have no
 * accents.
 */
export const everyDay = <Hours>(hours: Hours) =>
  Object.fromEntries(
    ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'].map(day => [day, hours]),
  )
/**
 * A second shift that is switched off but still has its times. Delivery hours name their fields
 * differently and so write out their own.
 */
export const noBreak = { activo: false, inicio: '20:00', fin: '23:30' }

const taxId = 'B12345674'
const address = 'Paseo del Muelle 12, 11540 Sanlúcar de Barrameda'
const phone = '+34 956 000 112'

/** The restaurant's data on its tickets. */
export const issuer = {
  emisor_nif: taxId,
  emisor_razon_social: 'Bodega del Puerto SL',
  emisor_direccion: address,
}
export const taxRate = 10
export const fiscalSettings = {
  serie: '001',
  pais: 'ES',
  iva: taxRate,
  impuesto_nombre: 'IVA',
  moneda: 'EUR',
  moneda_simbolo: '€',
  moneda_decimales: 2,
}

/**
 * Spread into the locales row by addRestaurant. Each top-level key must be a column of that table,
 * since add builds its column list from the keys, and a key such as id would override the one set
 * before the spread.
 */
const settings = {
  nombre: 'Bodega del Puerto',
  es_demo: true,
  zona_horaria: 'Europe/Madrid',
  logo_url: '/demo/logo.svg',
  color_primario: '#0b6e99',
  telefono: phone,
  ciudad: 'Sanlúcar de Barrameda',
  pais: 'España',
  geo_country: 'España',
  geo_city: 'Sanlúcar de Barrameda',
  geo_country_code: 'ES',

  nif_fiscal: taxId,
  razon_social: issuer.emisor_razon_social,
  direccion_fiscal: address,
  modo_verifactu: 'no_verifactu',
  datos_fiscales: {
    nif: taxId,
    razon_social: issuer.emisor_razon_social,
    address,
    direccion: address,
    phone,
    telefono: phone,
    ciudad: 'Sanlúcar de Barrameda',
    pais: 'España',
    empleados: '6-10',
    average_spend_target: 28,
  },
  config_fiscal: {
    ...fiscalSettings,
    pie_ticket: '¡Gracias por venir al puerto!',
  },

  // the kitchen never closes during the day, so that the demo can be tried at almost any hour
  horarios: everyDay({ abierto: true, inicio: '09:00', fin: '23:59', turno2: noBreak }),
  horarios_servicios: {
    reservas: everyDay({ abierto: true, inicio: '12:30', fin: '23:00', turno2: noBreak }),
    llevar: everyDay({ abierto: true, inicio: '12:00', fin: '23:30', turno2: noBreak }),
    domicilio: everyDay({ abierto: true, inicio: '12:00', fin: '23:30', turno2: noBreak }),
  },
  config_servicio: {
    salon: true,
    takeaway: true,
    delivery: true,
    reservas: true,
    max_pax_reserva: 10,
    duracion_reserva: 105,
  },
  reparto_activo: true,
  horario_reparto: everyDay({
    activo: true,
    desde: '12:00',
    hasta: '23:30',
    turno2: { activo: false, desde: '20:00', hasta: '23:30' },
  }),
  delivery_lat: 36.7806,
  delivery_lng: -6.3561,
  delivery_direccion_formato: address,

  config_impresoras: {
    bar: '/impresora/barra',
    bar_epos: true,
    bar_alias: 'Impresora de Barra',
    kitchen: '/impresora/cocina',
    kitchen_epos: true,
    kitchen_alias: 'Impresora Cocina Gral.',
    ticket_design: {
      name: 'Bodega del Puerto',
      cif: taxId,
      address,
      phone,
      footer: '¡Gracias por venir al puerto!',
      show_logo: true,
      show_qr: true,
    },
    integraciones: {
      cash_enabled: true,
      bank_enabled: true,
      mypos_enabled: true,
      mypos_tid: '80000001',
      mypos_wallet: '40000001',
      mypos_api_user: 'prueba',
    },
  },
}

/** Staff with a PIN can sign in on a device. */
const staff: [nombre: string, rol: string, turno: string, telefono: string, pin: string | null][] = [
  ['Lucía Romero', 'Camarero', 'Tarde', '600 000 201', pins.waiter],
  ['Manuel Ortega', 'Cocina', 'Partido', '600 000 202', pins.kitchen],
  ['Carmen Vidal', 'Cajero', 'Tarde', '600 000 203', pins.cashier],
  ['Iván Soto', 'Repartidor', 'Noche', '600 000 204', pins.rider],
  ['Rocío Benítez', 'Manager', 'Flexible', '600 000 205', null],
  ['Álvaro Prieto', 'Camarero, Cajero', 'Noche', '600 000 206', null],
  ['Nadia Benali', 'Camarero', 'Manana', '600 000 207', null],
  ['Toni Marín', 'Cocina', 'Tarde', '600 000 208', null],
]

/**
 * The account comes first because the restaurant's row needs its id. It is inserted without a
 * password hash, which is the state that openDoors looks for at the end.
 */
export async function addRestaurant(query: Query) {
  const [account] = await query<{ id: string }>(
    `insert into private.accounts (email, confirmed_at, metadata)
     values ($1, now(), '{"full_name": "Elena Puerto"}') returning id`,
    [owner.email],
  )
  await add(query, 'locales', [
    {
      id: restaurantId,
      owner_email: owner.email,
      auth_user_id: account.id,
      creado_el: monthsAgo(16),
      ...settings,
    },
  ])
  // The rider's columns are given as null for everybody else instead of being left out: add reads
  // the columns from the first row, and the first person here is no rider. The PIN is not part of
  // the row; openDoors sets it.
  await add(
    query,
    'employees',
    staff.map(([nombre, rol, turno, telefono]) => ({
      id: idOf('employee', nombre),
      local_id: restaurantId,
      nombre,
      rol,
      turno,
      telefono,
      vehiculo: rol === 'Repartidor' ? 'Moto' : null,
      matricula: rol === 'Repartidor' ? '4821 LKT' : null,
      zona_reparto: rol === 'Repartidor' ? 'Centro y Bajo de Guía' : null,
      estado_rider: rol === 'Repartidor' ? 'disponible' : null,
    })),
  )
  // Has to follow the employees, because a PIN is set only for an employee who exists.
  await openDoors(query)
}

/** Lets people in with the password and the PINs that a start prints; also again, after a time without the demo. */
export async function openDoors(query: Query) {
  // An account that already has a password is not found, so a repeated call changes neither that
  // password nor any PIN.
  const [account] = await query<{ id: string }>(
    'select id from private.accounts where email = $1 and password_hash is null',
    [owner.email],
  )
  if (!account) return
  await query('update private.accounts set password_hash = $2 where id = $1::text::uuid', [
    account.id,
    await hashOf(owner.password),
  ])
  // Whoever has null for a PIN becomes an empty list and drops out: four of the eight people
  // remain. Their ids are worked out again from their names, as in addRestaurant.
  const people = staff.flatMap(([name, , , , pin]) => (pin ? { id: idOf('employee', name), pin } : []))
  // The entry with a null id is the master PIN. The query sets nothing if the employee is gone,
  // already has a PIN, or the same PIN is in use here; "is not distinct from" lets null equal
  // null, so an existing master PIN counts too.
  for (const { id, pin } of [{ id: null, pin: pins.master }, ...people])
    await query(
      `select private.set_pin($1::text::uuid, $2::text::uuid, $3)
       where ($2 is null or exists (select from public.employees where id = $2::text::uuid))
         and not exists (select from private.pins where local_id = $1::text::uuid
           and (employee_id is not distinct from $2::text::uuid or hash = private.pin_hash($1::text::uuid, $3)))`,
      [restaurantId, id, pin],
    )
}

/**
 * On a site for others (`isShared`) all who know the printed password are one account: nobody shuts the rest out with another
 * password or master PIN. Whoever has chosen another one before has made the restaurant their own.
 */
export async function shareDoors(query: Query, isShared: boolean) {
  const [account] = await query<{ id: string; hash: string | null }>(
    'select id, password_hash as hash from private.accounts where email = $1',
    [owner.email],
  )
  // Deleted first in every case, so the key never outlives a call in which the site is not shared
  // or the password is no longer the printed one, and a repeated call does not add a second.
  await query(`delete from private.keys where name = 'shared account'`)
  if (isShared && account?.hash && (await isPassword(owner.password, account.hash)))
    await query(`insert into private.keys (name, value) values ('shared account', $1)`, [account.id])
}

/** Anybody may know what was printed. Whoever has changed the password has made the restaurant their own. */
export async function shutDoors(query: Query) {
  const [account] = await query<{ id: string; hash: string | null }>(
    'select id, password_hash as hash from private.accounts where email = $1',
    [owner.email],
  )
  // Leaves everything alone if there is no account, if the doors are already shut, or if the
  // password was changed. Otherwise the hash goes back to null, so that openDoors can open again
  // later.
  if (!account?.hash || !(await isPassword(owner.password, account.hash))) return
  await query('update private.accounts set password_hash = null where id = $1::text::uuid', [account.id])
  // PINs are matched by their value, not by their holder: the five printed ones are hashed in the
  // database and compared, so a PIN that somebody has changed stays.
  await query(
    `delete from private.pins where local_id = $1::text::uuid
     and hash in (select private.pin_hash($1::text::uuid, pin) from jsonb_array_elements_text($2::text::jsonb) pin)`,
    [restaurantId, JSON.stringify(Object.values(pins))],
  )
  // Ends the owner's sign-ins and also those made at the restaurant with a PIN, including the ones
  // of people whose own PIN stays.
  await query('delete from private.sign_ins where account_id = $1::text::uuid or local_id = $2::text::uuid', [
    account.id,
    restaurantId,
  ])
}

/** Payments and tables go through functions that ask who calls. */
export async function asCashier(query: Query, work: () => Promise<void>) {
  const [{ session }] = await query<{ session: string }>(
    `insert into private.sign_ins (local_id, employee_id) values ($1::text::uuid, $2::text::uuid) returning id as session`,
    [restaurantId, idOf('employee', 'Carmen Vidal')],
  )
  // The last argument, true, keeps the setting only until the current transaction ends. This query
  // and those of work must therefore share one transaction, or the session is gone before work
  // needs it.
  await query(`select set_config('request.claims', $1, true)`, [JSON.stringify({ session })])
  await work()
  await query('delete from private.sign_ins where id = $1::text::uuid', [session])
}
