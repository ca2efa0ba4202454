/** Puts the texts of the menu into the language in which the diner reads it. */
import { isLater } from '../../domain/set-menus/menu.ts'
import { type OfferedMenu, page } from './state.ts'

interface Row {
  /** Its texts in the diner's language, by field. */
  traducciones: unknown
}

/** For the list of what is read: of all translations a row brings only those that this diner needs. */
export const ownTranslations = () => `traducciones:traducciones->${page.language}` as 'traducciones'

/** A row that came with its translations into every language. */
export const inOwnLanguage = <Whole extends Row>(row: Whole): Whole => ({
  ...row,
  traducciones: (row.traducciones as Record<string, unknown> | null)?.[page.language],
})

/** Texts that nobody has translated stay Spanish. */
export const translated = <Translated extends Row>(rows: Translated[]): Translated[] =>
  rows.map(row => {
    const texts = Object.entries(row.traducciones ?? {}).filter(
      ([field, text]) => ['nombre', 'descripcion', 'nombre_libre'].includes(field) && text,
    )
    return { ...row, ...Object.fromEntries(texts) }
  })

/** A set menu with its courses and their dishes, in their order. */
export function withCoursesTranslated(menu: OfferedMenu): OfferedMenu {
  const menu_pases = translated(menu.menu_pases).map(course => ({
    ...course,
    menu_items: (course.menu_items ?? [])
      // the dessert that is left for later is known by its name
      .map(dish => (isLater(dish) ? dish : { ...translated([dish])[0], nombre_en_cocina: dish.nombre_libre }))
      .sort((one, other) => one.posicion - other.posicion),
  }))
  // and so is a course that may be taken twice
  const names = new Map(menu.menu_pases.map(({ nombre }, place) => [nombre, menu_pases[place].nombre]))
  const reglas_oro = menu.reglas_oro?.map(rule => ({ ...rule, pase: names.get(rule.pase) ?? rule.pase }))
  return { ...menu, reglas_oro, menu_pases }
}
