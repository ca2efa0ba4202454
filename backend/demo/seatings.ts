/** This evening's guests: where they sit, what they have ordered and how far the kitchen is. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { laterDessert } from '../../domain/orders/readers.ts'
import { setMenus, some } from './orders.ts'
import { harbourMenu, menuOfTheDay } from './set-menus.ts'

/**
 * One round sent from a table. The minutes in marchado count back from now, as hace does, and so
 * must be fewer: table 7 has 52 and [2, 12], so its second course was released 40 minutes after
 * the order was sent.
 */
export interface Order {
  /** Minutes since it was sent. */
  hace: number
  /**
   * The state is the third argument of some, before the options, so a line with options, a weight
   * or a note must name its state even if that is 'servido'. For set menus the states go by
   * course: at table 12 the first is in the kitchen while the second and third wait.
   */
  items: OrderLine[]
  /**
   * The state of the order as a whole, apart from those of its lines. Only table 4 gives one, and
   * it does so on both of its orders, so that they agree.
   */
  estado?: string
  /**
   * Stands beside the flag of the same name on a line: the repeated dish at table 23 sets both,
   * the order's and its own.
   */
  urgente?: boolean
  /**
   * Meant for the whole order, whereas nota in the options of some belongs to one line. The last
   * order of table 10 has both.
   */
  notas?: string
  /** The course that the waiter released last, and how many minutes ago. */
  marchado?: [course: number, minutes: number]
}

/**
 * A party with all that it has ordered so far. What concerns the party, such as a discount, stands
 * here and not on its orders.
 */
export interface Seating {
  /** None for whoever stands at the bar. */
  mesa?: string
  /**
   * Nothing here derives it from the orders, so it has to be kept in step by hand: table 8 has
   * three set menus for three guests, table 12 five for five.
   */
  pax: number
  /**
   * Oldest first, so hace falls from one order to the next, as in 104, 70 and 7 at table 10.
   */
  pedidos: Order[]
  /**
   * Given only for table 3; elsewhere it is left out rather than set to false.
   */
  llama?: boolean
  /**
   * Text with its sign and percent mark, as in '-10%', not a number to calculate with.
   */
  descuento?: string
  /**
   * A name, not an id; only table 7 has one.
   */
  socio?: string
}

/**
 * Tables 6, 8, 21 and 25 also appear among the sales in sales.ts, with guests who have paid and
 * left. The oldest order here must be more recent than that payment, or two parties would overlap:
 * table 25 was paid 330 minutes ago and its new guests ordered 96 minutes ago. Two guests at table
 * 8 have put off their dessert with laterDessert, which works because the last course of that menu
 * offers it.
 */
export const seatings: Seating[] = [
  {
    mesa: '2',
    pax: 2,
    pedidos: [
      {
        hace: 11,
        items: [
          some(2, 'Manzanilla (copa)'),
          some(1, 'Ensaladilla', 'en_pase'),
          some(1, 'Croquetas de jamón', 'en_cocina'),
          some(1, 'Calamares a la andaluza', 'en_cocina', { opciones: ['Alioli'] }),
        ],
      },
    ],
  },
  {
    mesa: '3',
    pax: 2,
    llama: true,
    pedidos: [
      { hace: 18, items: [some(2, 'Caña'), some(1, 'Pimientos de Padrón'), some(1, 'Boquerones fritos')] },
    ],
  },
  {
    mesa: '4',
    pax: 2,
    pedidos: [
      {
        hace: 88,
        estado: 'pendiente_pago',
        items: [
          some(1, 'Albariño (botella)'),
          some(1, 'Tomate con ventresca'),
          some(1, 'Lubina a la sal', 'servido', { opciones: ['Verduras a la brasa'] }),
          some(1, 'Atún rojo a la plancha', 'servido', { opciones: ['Poco hecho'] }),
        ],
      },
      { hace: 30, estado: 'pendiente_pago', items: [some(1, 'Tarta de queso'), some(2, 'Cortado')] },
    ],
  },
  {
    mesa: '6',
    pax: 3,
    pedidos: [
      {
        hace: 34,
        items: [
          some(1, 'Agua mineral'),
          some(2, 'Caña'),
          some(1, 'Jamón ibérico'),
          some(1, 'Pan con tomate'),
        ],
      },
      {
        hace: 9,
        items: [
          some(1, 'Hamburguesa', 'en_cocina', {
            opciones: ['Al punto', 'Sin cebolla'],
            nota: 'Para el niño, cortada',
          }),
          some(1, 'Secreto ibérico', 'en_cocina', { opciones: ['Patatas fritas'] }),
          some(1, 'Merluza en salsa verde', 'en_pase'),
        ],
      },
    ],
  },
  {
    mesa: '7',
    pax: 4,
    socio: 'Javier Molina',
    pedidos: [
      {
        hace: 52,
        marchado: [2, 12],
        items: [
          some(1, 'Rioja crianza (botella)'),
          some(2, 'Agua mineral'),
          some(2, 'Croquetas de jamón'),
          some(1, 'Pulpo a la brasa'),
          some(2, 'Solomillo', 'en_cocina', { opciones: ['Poco hecho', 'Patatas fritas', 'Pimienta verde'] }),
          some(1, 'Entrecot de vaca madurada', 'en_cocina', { opciones: ['Al punto', 'Ensalada'] }),
          some(1, 'Dorada del día', 'en_pase', { gramos: 620, opciones: ['Verduras a la brasa'] }),
          some(2, 'Coulant', 'en_espera'),
          some(1, 'Helado artesano', 'en_espera', { opciones: ['Turrón', 'Chocolate'] }),
        ],
      },
    ],
  },
  {
    mesa: '8',
    pax: 3,
    pedidos: [
      {
        hace: 46,
        items: [
          ...setMenus(
            menuOfTheDay,
            [
              ['Lentejas estofadas', 'Dorada a la plancha', 'Flan casero'],
              ['Gazpacho', 'Pollo de corral a la brasa', laterDessert],
              ['Ensaladilla', 'Secreto ibérico', laterDessert],
            ],
            ['servido', 'servido', 'en_espera'],
          ),
          some(3, 'Agua mineral'),
        ],
      },
    ],
  },
  {
    mesa: '10',
    pax: 7,
    descuento: '-10%',
    pedidos: [
      {
        hace: 104,
        items: [
          some(2, 'Albariño (botella)'),
          some(3, 'Agua mineral'),
          some(2, 'Jamón ibérico'),
          some(3, 'Gambas al ajillo'),
          some(2, 'Tabla de quesos'),
        ],
      },
      { hace: 70, items: [some(4, 'Paella de marisco'), some(3, 'Arroz negro')] },
      {
        hace: 7,
        notas: 'Cumpleaños: sacar la tarta con vela',
        items: [
          some(3, 'Tarta de queso', 'en_cocina', { nota: 'Una con vela' }),
          some(2, 'Crema catalana', 'en_cocina'),
          some(2, 'Fruta de temporada', 'en_cocina'),
        ],
      },
    ],
  },
  {
    mesa: '12',
    pax: 5,
    pedidos: [
      {
        hace: 9,
        items: [
          ...setMenus(
            harbourMenu,
            [
              ['Gambas al ajillo', 'Merluza en salsa verde', 'Crema catalana'],
              ['Gambas al ajillo', 'Merluza en salsa verde', 'Tarta de queso'],
              ['Mejillones al vapor', 'Lubina a la sal', 'Tarta de queso'],
              ['Croquetas de chipirón', 'Lubina a la sal', 'Helado artesano'],
              ['Pulpo a la brasa', 'Merluza en salsa verde', 'Crema catalana'],
            ],
            ['en_cocina', 'en_espera', 'en_espera'],
          ),
          some(2, 'Agua mineral'),
        ],
      },
    ],
  },
  {
    mesa: '21',
    pax: 4,
    pedidos: [
      {
        hace: 3,
        items: [
          some(3, 'Caña', 'en_cocina'),
          some(1, 'Refresco de cola', 'en_cocina', { opciones: ['Con hielo y limón'] }),
        ],
      },
    ],
  },
  {
    mesa: '23',
    pax: 4,
    pedidos: [
      {
        hace: 41,
        items: [
          some(4, 'Tinto de verano'),
          some(1, 'Patatas bravas'),
          some(1, 'Mejillones al vapor'),
          some(2, 'Fideuá'),
        ],
      },
      {
        hace: 5,
        urgente: true,
        items: [some(1, 'Fideuá', 'en_cocina', { nota: 'Repetir: salió fría', urgente: true })],
      },
    ],
  },
  {
    mesa: '25',
    pax: 2,
    pedidos: [
      {
        hace: 96,
        items: [
          some(2, 'Gazpacho'),
          some(1, 'Rodaballo salvaje', 'servido', { gramos: 940 }),
          some(1, 'Albariño (botella)'),
        ],
      },
      {
        hace: 21,
        items: [some(1, 'Café solo'), some(1, 'Infusión', 'servido', { opciones: ['Menta poleo'] })],
      },
    ],
  },
  {
    mesa: '27',
    pax: 5,
    pedidos: [
      {
        hace: 13,
        items: [
          some(5, 'Caña'),
          some(2, 'Ensaladilla'),
          some(2, 'Langostinos de Sanlúcar', 'en_pase'),
          some(1, 'Almejas a la marinera', 'en_cocina', { nota: 'ALERGIA: GLUTEN' }),
          some(1, 'Tortilla de patatas', 'en_cocina', { opciones: ['Jugosa'] }),
        ],
      },
    ],
  },
]

/**
 * Kept apart from the list because it has no table: every entry of seatings names one, although
 * the type does not demand it.
 */
export const standing: Seating = {
  pax: 1,
  pedidos: [{ hace: 16, items: [some(1, 'Caña'), some(1, 'Boquerones en vinagre')] }],
}
