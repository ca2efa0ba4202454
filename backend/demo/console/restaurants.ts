/** The other restaurants of the service, some thriving and some drifting away. Nobody signs in there. */
import type { Query } from '../../server/database/index.ts'
import { monthsAgo } from '../clock.ts'
import { fiscalSettings } from '../restaurant.ts'
import { add, idOf } from '../rows.ts'
import { addWork, type Pace } from './work.ts'

/**
 * The fields of Pace travel with the restaurant into addWork, which makes its orders from them.
 */
interface Customer extends Pace {
  /**
   * The source of the id and of the email domain. Sales, set-up jobs and chats point here by this
   * very text, so a new name has to be changed in all of them.
   */
  nombre: string
  ciudad: string
  /** Whose it is, before "@<restaurant>.test". */
  owner: string
  /** Months since it signed up. */
  since: number
}

/**
 * The place in the list gives the phone number: the first gets 600 000 301, the twentieth 600 000
 * 320. Adding at the end keeps the others as they are. Where `idle` is null no work is made at
 * all, whatever `orders` says.
 */
export const customers: Customer[] = [
  { nombre: 'Mesón del Olivar', ciudad: 'Jaén', owner: 'paco', since: 14, orders: 6, idle: 0 },
  { nombre: 'La Tasca de Amparo', ciudad: 'Valencia', owner: 'amparo', since: 11, orders: 5, idle: 0 },
  { nombre: 'Asador Tierra y Brasa', ciudad: 'Burgos', owner: 'gonzalo', since: 9, orders: 5, idle: 0 },
  { nombre: 'Café Bar Estación', ciudad: 'Zaragoza', owner: 'pilar', since: 8, orders: 6, idle: 0 },
  { nombre: 'Pizzería Da Nino', ciudad: 'Alicante', owner: 'nino', since: 7, orders: 4, idle: 0 },
  { nombre: 'Sidrería El Llagar', ciudad: 'Gijón', owner: 'covadonga', since: 6, orders: 4, idle: 0 },
  { nombre: 'Taberna Los Faroles', ciudad: 'Córdoba', owner: 'rafael', since: 5, orders: 5, idle: 1 },
  { nombre: 'Arrocería Mar de Fondo', ciudad: 'Castellón', owner: 'vicent', since: 4, orders: 4, idle: 0 },
  {
    nombre: 'Restaurante Marisquería Hermanos Fernández de la Torre e Hijos',
    ciudad: 'Santiago de Compostela',
    owner: 'administracion',
    since: 4,
    orders: 4,
    idle: 0,
  },
  { nombre: 'Gastrobar Nube', ciudad: 'Madrid', owner: 'irene', since: 3, orders: 4, idle: 0, lately: 0.7 },
  {
    nombre: 'Bar La Esquina',
    ciudad: 'Sevilla',
    owner: 'manolo',
    since: 10,
    orders: 5,
    idle: 0,
    lately: 0.2,
    leavesTillOpen: true,
  },
  {
    nombre: 'Hamburguesería Doble B',
    ciudad: 'Málaga',
    owner: 'bruno',
    since: 5,
    orders: 5,
    idle: 3,
    lately: 0.5,
    leavesTillOpen: true,
  },
  { nombre: 'Casa Remedios', ciudad: 'Granada', owner: 'remedios', since: 8, orders: 3, idle: 5 },
  { nombre: 'El Rincón Vegano', ciudad: 'Bilbao', owner: 'ane', since: 2, orders: 3, idle: 5, lately: 0.6 },
  { nombre: 'Cervecería Lúpulo', ciudad: 'Valladolid', owner: 'sergio', since: 6, orders: 4, idle: 7 },
  { nombre: 'Sushi Nami', ciudad: 'Barcelona', owner: 'laia', since: 7, orders: 4, idle: 8 },
  { nombre: 'Venta El Cruce', ciudad: 'Ciudad Real', owner: 'julian', since: 12, orders: 3, idle: 12 },
  { nombre: 'Chiringuito La Ola', ciudad: 'Cádiz', owner: 'rosario', since: 9, orders: 4, idle: 21 },
  { nombre: 'Brasería Don Simón', ciudad: 'Murcia', owner: 'simon', since: 3, orders: 0, idle: null },
  { nombre: 'Obrador Miga', ciudad: 'Pamplona', owner: 'leire', since: 0, orders: 0, idle: null },
]

/**
 * Worked out from the name alone, so other modules can refer to a restaurant without a query, and
 * removeConsole can find it again.
 */
export const customerId = (nombre: string) => idOf('restaurant', nombre)

/** "La Tasca de Amparo" → "la-tasca-de-amparo.test" */
const domainOf = (nombre: string) =>
  `${nombre
    .normalize('NFD')
    .replace(/[^\w ]/g, '')
    .toLowerCase()
    .replaceAll(' ', '-')
    .slice(0, 40)}.test`

/**
 * Comes first in addConsole: the sales, set-up jobs and chats that follow carry the ids stored
 * here. Within it, accounts go before restaurants, and restaurants before their work.
 */
export async function addCustomers(query: Query) {
  // One JSON parameter unfolds into a row for each email, confirmed at once. These are the same
  // addresses that the restaurants get as owner_email, since both come from emailOf.
  await query(
    `insert into private.accounts (email, confirmed_at) select jsonb_array_elements_text($1::text::jsonb), now()`,
    [JSON.stringify(customers.map(emailOf))],
  )
  await add(
    query,
    'locales',
    customers.map((customer, place) => ({
      id: customerId(customer.nombre),
      nombre: customer.nombre,
      ciudad: customer.ciudad,
      pais: 'España',
      owner_email: emailOf(customer),
      telefono: `600 000 ${301 + place}`,
      es_demo: true,
      creado_el: monthsAgo(customer.since),
      config_fiscal: fiscalSettings,
    })),
  )
  // The spread hands over city and owner too, which does no harm: the query in addWork names the
  // columns it reads from the JSON and passes over the rest.
  await addWork(
    query,
    customers.map(customer => ({ ...customer, id: customerId(customer.nombre) })),
  )
}

/**
 * The domain loses its accents, as NFD splits them from their letters and the pattern then drops
 * them: "Sidrería" gives "sidreria". It is cut at 40 characters before ".test" is added, so a very
 * long name ends in the middle of a word.
 */
export const emailOf = ({ owner, nombre }: Customer) => `${owner}@${domainOf(nombre)}`
