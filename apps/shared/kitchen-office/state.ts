/** State of the kitchen's office: the recipes, their costs and the purchases, on the kitchen's display and at the owner's desk. */
import type { Rows } from '../../../domain/rows.ts'

export type Dish = Pick<
  Rows['productos'],
  | 'id'
  | 'nombre'
  | 'precio_base'
  | 'precio_tipo'
  | 'precio_por_kg'
  | 'unidad_peso'
  | 'coste_estimado'
  | 'categoria_id'
  | 'imagen_url'
  | 'receta_raciones'
  | 'receta_tiempo_prep'
  | 'receta_pasos'
  | 'receta_notas'
>
export type Ingredient = Rows['ingredientes']
/** Something made in advance, such as a sauce. */
export type Component = Rows['recetas_componente']
type DishLine = Omit<Rows['escandallos'], 'local_id'>
type ComponentLine = Rows['receta_ingredientes']
export type CatalogueEntry = Pick<
  Rows['productos_catalogo'],
  'id' | 'nombre_display' | 'unidad_base' | 'precio_ultimo'
>

/** In what the office differs from one app to another. */
export interface Host {
  /** The app that it covers, on the button that leads back there. */
  wayBack: string
  close: () => void
  /** Its tabs have addresses, between which the browser's way back leads. */
  isInHistory?: true
  tabs: Record<string, Tab>
  turnTo: (tab: string) => void
  /** Recipes are scaled, and what is made in advance goes into dishes, only where they are cooked. */
  forCooks: boolean
  words: {
    noDishes: string
    noDishOpen: string
    noLines: string
    lineRemoved: string
    nameAndCost: string
  }
  /** Where this device keeps who wrote its last task; without it nobody is remembered. */
  authorKey?: string
}

export interface Tab {
  label: string
  /** Reads what it shows, each time that it is chosen. */
  open?: () => unknown
  draw: () => unknown
  /** Stands beside the label while something waits there. */
  waiting?: () => unknown
}

/* Lists are replaced, never changed in place: what was worked out from them is kept as long as they are the same. */
export const office = {
  /** To which every read and write is limited. */
  restaurantId: '',
  host: undefined as Host | undefined,
  tab: '',

  // ---- the restaurant's data (data.ts), by name
  dishes: [] as Dish[],
  ingredients: [] as Ingredient[],
  components: [] as Component[],
  dishLines: [] as DishLine[],
  componentLines: [] as ComponentLine[],
  /** Products that the documents of suppliers name. */
  catalogue: [] as CatalogueEntry[],

  isRead: false,
  /** Why something could not be read. */
  failure: '',

  openDishId: '',
  openComponentId: '',
  /** On a phone, where either the list or what is chosen in it has room. */
  isDetailShown: false,
}

export const openDish = () => office.dishes.find(({ id }) => id === office.openDishId)
export const openComponent = () => office.components.find(({ id }) => id === office.openComponentId)
