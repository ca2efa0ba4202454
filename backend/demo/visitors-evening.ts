/** The evening that a visitor finds in the demo: what the guided tour speaks of, and its guests. */
import type { LineState } from '../../domain/orders/order-line.ts'

export interface Category {
  nombre: string
  icono: string
  color: string
  pase: number
  platos: string[]
}

export const menu: Category[] = [
  {
    nombre: 'Entrantes',
    icono: 'tapas',
    color: '#e8792b',
    pase: 1,
    platos: ['Croquetas de jamón', 'Ensaladilla', 'Patatas bravas'],
  },
  {
    nombre: 'Carnes',
    icono: 'outdoor_grill',
    color: '#a8423a',
    pase: 2,
    platos: ['Secreto ibérico', 'Hamburguesa', 'Solomillo'],
  },
  {
    nombre: 'Pescados',
    icono: 'phishing',
    color: '#2b7fb8',
    pase: 2,
    platos: ['Merluza en salsa verde', 'Atún rojo a la plancha'],
  },
  {
    nombre: 'Postres',
    icono: 'icecream',
    color: '#c85a93',
    pase: 5,
    platos: ['Tarta de queso', 'Flan casero'],
  },
  {
    nombre: 'Bebidas',
    icono: 'local_bar',
    color: '#6b5bd2',
    pase: 4,
    platos: ['Caña', 'Agua mineral', 'Tinto de verano', 'Café solo'],
  },
]

/** Their PINs are as easy as those of a demo may be. */
export const staff: [nombre: string, rol: string, turno: string, pin: string][] = [
  ['Lucía Romero', 'Camarero', 'Tarde', '2222'],
  ['Manuel Ortega', 'Cocina', 'Partido', '3333'],
  ['Carmen Vidal', 'Cajero', 'Tarde', '4444'],
  ['Iván Soto', 'Repartidor', 'Noche', '5555'],
  ['Rocío Benítez', 'Manager', 'Flexible', '6666'],
]

export const tables: [number: string, seats: number, x: number, y: number, forma: string][] = [
  ['1', 2, 60, 50, 'circular:92:82:0'],
  ['2', 2, 230, 50, 'circular:92:82:0'],
  ['3', 4, 400, 50, 'cuadrada:92:86:0'],
  ['4', 4, 60, 220, 'cuadrada:92:86:0'],
  ['5', 6, 230, 220, 'cuadrada:210:86:0'],
]

export type Dishes = [count: number, name: string, state?: LineState][]

export interface Seating {
  mesa: string
  pax: number
  /** Minutes since they ordered. */
  hace: number
  platos: Dishes
}

/** Guests who have eaten already; `cobrado` says how many minutes ago they paid. */
export const sales: (Seating & { cobrado: number; metodo: string })[] = [
  {
    mesa: '1',
    pax: 2,
    hace: 190,
    cobrado: 140,
    metodo: 'Efectivo',
    platos: [
      [2, 'Caña'],
      [1, 'Patatas bravas'],
      [2, 'Hamburguesa'],
    ],
  },
  {
    mesa: '5',
    pax: 3,
    hace: 165,
    cobrado: 95,
    metodo: 'Tarjeta (Datáfono Banco)',
    platos: [
      [3, 'Agua mineral'],
      [2, 'Croquetas de jamón'],
      [2, 'Solomillo'],
      [1, 'Merluza en salsa verde'],
      [3, 'Café solo'],
    ],
  },
  {
    mesa: '3',
    pax: 2,
    hace: 110,
    cobrado: 50,
    metodo: 'Bizum',
    platos: [
      [2, 'Tinto de verano'],
      [1, 'Ensaladilla'],
      [2, 'Secreto ibérico'],
      [2, 'Flan casero'],
    ],
  },
]

/** Guests at their tables now; tables 1 and 5 are free. */
export const seated: Seating[] = [
  {
    mesa: '2',
    pax: 2,
    hace: 9,
    platos: [
      [2, 'Caña'],
      [1, 'Croquetas de jamón', 'en_pase'],
      [1, 'Hamburguesa', 'en_cocina'],
      [1, 'Atún rojo a la plancha', 'en_cocina'],
    ],
  },
  {
    mesa: '3',
    pax: 4,
    hace: 4,
    platos: [
      [2, 'Patatas bravas', 'en_cocina'],
      [1, 'Ensaladilla', 'en_cocina'],
      [4, 'Agua mineral', 'en_cocina'],
    ],
  },
  {
    mesa: '4',
    pax: 3,
    hace: 62,
    platos: [
      [3, 'Tinto de verano'],
      [1, 'Croquetas de jamón'],
      [2, 'Secreto ibérico'],
      [1, 'Solomillo'],
      [2, 'Tarta de queso'],
    ],
  },
]
