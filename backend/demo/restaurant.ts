/** The restaurant itself: its owner, its settings and the people who work there. */
import type { Query } from '../server/database/index.ts'
import { hashOf } from '../server/sign-in/passwords.ts'
import { add, idOf } from './rows.ts'

export const restaurantId = '11111111-1111-4111-8111-111111111111'
export const owner = { email: 'demo@zantivo.test', password: 'demo-1234' }
export const pins = { master: '1111', waiter: '2222', kitchen: '3333', cashier: '4444', rider: '5555' }

const everyDay = <Hours>(hours: Hours) =>
  Object.fromEntries(
    ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'].map(day => [day, hours]),
  )
const noBreak = { activo: false, inicio: '20:00', fin: '23:30' }

const taxId = 'B12345674'
const address = 'Paseo del Muelle 12, 11540 Sanlúcar de Barrameda'
const phone = '+34 956 000 112'

/** What its tickets say of it. */
export const issuer = {
  emisor_nif: taxId,
  emisor_razon_social: 'Bodega del Puerto SL',
  emisor_direccion: address,
}
export const taxRate = 10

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
    serie: '001',
    iva: taxRate,
    impuesto_nombre: 'IVA',
    moneda: 'EUR',
    moneda_simbolo: '€',
    moneda_decimales: 2,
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

/** Whoever has a PIN can sign in on a device. */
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

export async function addRestaurant(query: Query) {
  const [account] = await query<{ id: string }>(
    `insert into private.accounts (email, password_hash, confirmed_at, metadata)
     values ($1, $2, now(), '{"full_name": "Elena Puerto"}') returning id`,
    [owner.email, await hashOf(owner.password)],
  )
  await add(query, 'locales', [
    { id: restaurantId, owner_email: owner.email, auth_user_id: account.id, ...settings },
  ])
  await query('select private.set_pin($1::text::uuid, null, $2)', [restaurantId, pins.master])
  await add(
    query,
    'employees',
    staff.map(([nombre, rol, turno, telefono, pin]) => ({
      id: idOf('employee', nombre),
      local_id: restaurantId,
      nombre,
      rol,
      turno,
      telefono,
      pin,
      vehiculo: rol === 'Repartidor' ? 'Moto' : null,
      matricula: rol === 'Repartidor' ? '4821 LKT' : null,
      zona_reparto: rol === 'Repartidor' ? 'Centro y Bajo de Guía' : null,
      estado_rider: rol === 'Repartidor' ? 'disponible' : null,
    })),
  )
}

/** Payments and tables go through functions that ask who calls. */
export async function asCashier(query: Query, work: () => Promise<void>) {
  const [{ session }] = await query<{ session: string }>(
    `insert into private.sign_ins (local_id, employee_id) values ($1::text::uuid, $2::text::uuid) returning id as session`,
    [restaurantId, idOf('employee', 'Carmen Vidal')],
  )
  await query(`select set_config('request.claims', $1, true)`, [JSON.stringify({ session })])
  await work()
  await query('delete from private.sign_ins where id = $1::text::uuid', [session])
}
