/** A set menu as the form holds it, and as it is sent to be stored. */
import type { Rows } from '../../../../domain/rows.ts'
import type { GoldenRule, TimeBand } from '../../../../domain/set-menus/index.ts'
import { formatPriceNum } from '../../../shared/currency.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { amountIn } from '../../../shared/kit/index.ts'

/** With its courses and their dishes, in their order. */
export type StoredMenu = Rows['menus'] & { menu_pases: StoredCourse[] }
export type StoredCourse = Rows['menu_pases'] & { menu_items: Rows['menu_items'][] }

/** Amounts are as they were typed. */
export interface Draft {
  nombre: string
  precio_base: string
  precio_medio_menu: string
  incluye_bebida: boolean
  activo: boolean
  solo_camarero: boolean
  permitir_platos_otros_pases: boolean
  recargo_platos_otros_pases: string
  bands: DraftBand[]
  courses: DraftCourse[]
}

export type DraftBand = Required<TimeBand> & { id: string }

export interface DraftCourse {
  id: string
  nombre: string
  incluido_en_medio_menu: boolean
  /** The surcharge of its golden rule, which so keeps its course whatever that is called; null: it has none. */
  rule: string | null
  dishes: DraftDish[]
}

/** Free, a product of the menu, or a choice among several. What another kind needs stays while the form is open. */
export interface DraftDish {
  id: string
  kind: 'free' | 'product' | 'choice'
  producto_id: string | null
  nombre_libre: string
  imagen_libre: string
  suplemento: string
  estacion_id: string
  options: DraftOption[]
}

/** Its id is that of the product. */
export interface DraftOption {
  id: string
  suplemento: string
}

// ---------------------------------------------------------------- new ones

export const newCourse = (): DraftCourse => ({
  id: idempotencyKey(),
  nombre: '',
  incluido_en_medio_menu: true,
  rule: null,
  dishes: [],
})

export const newDish = (of: Partial<DraftDish> = {}): DraftDish => ({
  id: idempotencyKey(),
  kind: 'free',
  producto_id: null,
  nombre_libre: '',
  imagen_libre: '',
  suplemento: '',
  estacion_id: '',
  options: [],
  ...of,
})

/** Begun and never filled in: it is not stored. */
export const isBlank = ({ kind, nombre_libre, imagen_libre, suplemento, options }: DraftDish) =>
  kind !== 'product' && ![nombre_libre, imagen_libre, suplemento].join('').trim() && !options.length

const isBegun = ({ nombre, dishes }: DraftCourse) => nombre.trim() || !dishes.every(isBlank)

export const newBand = (of: Partial<TimeBand> = {}): DraftBand => ({
  id: idempotencyKey(),
  tipo: 'recurrente',
  nombre: '',
  dias: [1, 2, 3, 4, 5],
  inicio: '13:00',
  fin: '16:00',
  fecha_inicio: '',
  fecha_fin: '',
  ...of,
})

export const newMenu = (): Draft => ({
  nombre: '',
  precio_base: '',
  precio_medio_menu: '',
  incluye_bebida: false,
  activo: true,
  solo_camarero: false,
  permitir_platos_otros_pases: false,
  recargo_platos_otros_pases: '',
  bands: [],
  courses: [newCourse()],
})

// ---------------------------------------------------------------- from what is stored

/** 0 is an empty field, as most dishes cost nothing more. */
const typed = (amount: number | null | undefined) => (amount ? formatPriceNum(amount) : '')

export const draftOf = (menu: StoredMenu): Draft => ({
  nombre: menu.nombre,
  precio_base: formatPriceNum(menu.precio_base),
  precio_medio_menu: typed(menu.precio_medio_menu),
  // guests are told so of a menu that does not say it
  incluye_bebida: menu.incluye_bebida !== false,
  activo: menu.activo,
  solo_camarero: menu.solo_camarero,
  permitir_platos_otros_pases: menu.permitir_platos_otros_pases,
  recargo_platos_otros_pases: typed(menu.recargo_platos_otros_pases),
  bands: menu.franjas_horarias.map(newBand),
  courses: menu.menu_pases.map(({ id, nombre, incluido_en_medio_menu, menu_items }) => {
    const rule = goldenRulesOf(menu).find(({ pase }) => pase === nombre)
    return {
      id,
      nombre,
      incluido_en_medio_menu,
      rule: rule ? formatPriceNum(rule.recargo) : null,
      dishes: menu_items.map(dish =>
        newDish({
          id: dish.id,
          kind: dish.opciones_productos?.length ? 'choice' : dish.producto_id ? 'product' : 'free',
          producto_id: dish.producto_id,
          nombre_libre: dish.nombre_libre ?? '',
          imagen_libre: dish.imagen_libre ?? '',
          suplemento: typed(dish.suplemento),
          estacion_id: dish.estacion_id ?? '',
          options: (dish.opciones_productos ?? []).map(({ producto_id, suplemento }) => ({
            id: producto_id,
            suplemento: typed(suplemento),
          })),
        }),
      ),
    }
  }),
})

/** Menus that were made before there were rules for any course say it in columns of their own. */
export const goldenRulesOf = (menu: Omit<StoredMenu, 'version'>): GoldenRule[] =>
  menu.reglas_oro ?? [
    ...(menu.permite_dos_primeros ? [{ pase: 'Primeros', recargo: menu.recargo_dos_primeros ?? 0 }] : []),
    ...(menu.permite_dos_segundos ? [{ pase: 'Segundos', recargo: menu.recargo_dos_segundos ?? 0 }] : []),
  ]

// ---------------------------------------------------------------- to what is sent

/** Comes out the same whenever the same is stored, so that the work of two people can be compared. */
export const contentOf = (draft: Draft) => ({
  nombre: draft.nombre,
  precio_base: amountIn(draft.precio_base),
  precio_medio_menu: amountIn(draft.precio_medio_menu) || null,
  incluye_bebida: draft.incluye_bebida,
  activo: draft.activo,
  solo_camarero: draft.solo_camarero,
  permitir_platos_otros_pases: draft.permitir_platos_otros_pases,
  recargo_platos_otros_pases: amountIn(draft.recargo_platos_otros_pases),
  franjas_horarias: draft.bands.map(bandOf),
  menu_pases: draft.courses.filter(isBegun).map(({ id, nombre, incluido_en_medio_menu, rule, dishes }) => ({
    id,
    nombre,
    incluido_en_medio_menu,
    rule: rule === null ? null : amountIn(rule),
    menu_items: dishes.filter(dish => !isBlank(dish)).map(dishOf),
  })),
})
export type Content = ReturnType<typeof contentOf>

const bandOf = ({ tipo, nombre, dias, inicio, fin, fecha_inicio, fecha_fin }: DraftBand): TimeBand => ({
  tipo,
  nombre: nombre.trim(),
  inicio: inicio || '00:00',
  fin: fin || '23:59',
  ...(tipo === 'fecha' ? { fecha_inicio, fecha_fin } : { dias }),
})

/** A choice without products is a free dish. */
const dishOf = ({ id, kind, options, ...dish }: DraftDish) => ({
  id,
  producto_id: kind === 'product' ? dish.producto_id : null,
  nombre_libre: dish.nombre_libre,
  imagen_libre: dish.imagen_libre || null,
  suplemento: kind === 'choice' ? 0 : amountIn(dish.suplemento),
  estacion_id: (kind === 'free' && dish.estacion_id) || null,
  opciones_productos:
    kind === 'choice' && options.length
      ? options.map(option => ({ producto_id: option.id, suplemento: amountIn(option.suplemento) }))
      : null,
})

/** As the database takes it: there, golden rules name their course. */
export const treeOf = (content: Content) => ({
  ...content,
  reglas_oro: content.menu_pases.flatMap(({ nombre, rule }) =>
    rule === null ? [] : { pase: nombre, recargo: rule },
  ),
})
