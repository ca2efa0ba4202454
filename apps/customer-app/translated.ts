/** Puts the texts of the menu into the language in which the diner reads it. */
import { page } from './state.ts'

interface Row {
  /** Its texts in the diner's language, by field. */
  traducciones: unknown
}

/** For the list of what is read: of all translations a row brings only those that this diner needs. */
export const ownTranslations = () => `traducciones:traducciones->${page.language}` as 'traducciones'

/** What nobody has translated stays Spanish. */
export const translated = <Translated extends Row>(rows: Translated[]): Translated[] =>
  rows.map(row => {
    const texts = Object.entries(row.traducciones ?? {}).filter(
      ([field, text]) => ['nombre', 'descripcion', 'nombre_libre'].includes(field) && text,
    )
    return { ...row, ...Object.fromEntries(texts) }
  })
