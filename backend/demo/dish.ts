/** A dish or drink as the menu's files write it down. */

export interface Dish {
  nombre: string
  descripcion: string
  /** Of one piece, or of the unit of weight. */
  precio: number
  por?: 'kg' | '100g'
  /** The picture's file under `/demo/`. */
  foto: string
  /** Names of allergens with a blank between them. */
  alergenos?: string
  dieta?: 'vegana' | 'vegetariana'
  /** Names of option groups. */
  opciones?: string[]
  /** The kitchen station, where it is not that of the category. */
  estacion?: string
  destacado?: boolean
  /** The dish's price in the club, in points. */
  puntos?: number
  /** Names of dishes that go well with it. */
  combina?: string[]
  soloMenus?: boolean
}
