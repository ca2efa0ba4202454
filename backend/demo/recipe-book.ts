/** Recipes that the chef keeps for the next menu: quantities in grams, millilitres and pieces. */
import type { Product } from './pantry.ts'

interface Recipe {
  /**
   * Makes the id of the recipe and, with the ingredient, that of its lines, so it has to be unique
   * in the book.
   */
  nombre: string
  categoria: 'Entrantes' | 'Carnes' | 'Pescados' | 'Ensaladas' | 'Postres' | 'Salsas'
  /**
   * The servings that all of `lleva` makes together, not a factor to apply to it: 2000 grams of
   * tomato for 8 are 250 each.
   */
  raciones: number
  dificultad: 'Baja' | 'Media' | 'Alta' | 'Profesional'
  minutos: number
  /**
   * The file name without folder or ending: 'gazpacho' becomes '/demo/gazpacho.svg'.
   */
  foto: string
  descripcion: string
  /**
   * The type admits just names from the pantry, so a preparation made in advance cannot be used
   * here. Amounts are in the small unit of what is bought: grams for `kg`, millilitres for `l`,
   * pieces for `ud`. 'Huevo de corral': 4 is four eggs, while 'Nata': 400 is 400 millilitres.
   */
  lleva: { [Name in Product]?: number }
  /**
   * Stored as one text with a line for each step, so a step must not contain a line break.
   */
  pasos: string[]
}

/**
 * These recipes stand apart from the menu: `addBook` gives them their own rows and neither creates
 * nor changes a product.
 */
export const recipeBook: Recipe[] = [
  {
    nombre: 'Salmorejo con huevo y jamón',
    categoria: 'Entrantes',
    raciones: 8,
    dificultad: 'Baja',
    minutos: 20,
    foto: 'gazpacho',
    descripcion: 'Más espeso que el gazpacho, para los meses de calor.',
    lleva: {
      Tomate: 2000,
      'Hogaza de masa madre': 400,
      Ajo: 10,
      'Aceite de oliva virgen extra': 300,
      'Huevo de corral': 4,
      'Recortes de jamón ibérico': 120,
    },
    pasos: [
      'Triturar el tomate y colarlo.',
      'Remojar el pan en el tomate 10 minutos.',
      'Triturar con el ajo y emulsionar con el aceite.',
      'Enfriar y servir con huevo duro y jamón picado.',
    ],
  },
  {
    nombre: 'Ensalada de naranja y bacalao',
    categoria: 'Ensaladas',
    raciones: 4,
    dificultad: 'Baja',
    minutos: 25,
    foto: 'ensalada',
    descripcion: 'Remojón de toda la vida, con cebolleta y aceite del bueno.',
    lleva: {
      Naranja: 900,
      'Bacalao desalado': 300,
      Cebolleta: 80,
      'Huevo de corral': 2,
      'Aceite de oliva virgen extra': 60,
    },
    pasos: [
      'Pelar la naranja a lo vivo.',
      'Desmigar el bacalao en crudo.',
      'Montar, aliñar y reposar 10 minutos.',
    ],
  },
  {
    nombre: 'Albóndigas de chipirón en su tinta',
    categoria: 'Pescados',
    raciones: 6,
    dificultad: 'Media',
    minutos: 60,
    foto: 'arroz-negro',
    descripcion: 'Candidatas a la carta de otoño.',
    lleva: {
      Chipirón: 1200,
      'Pan rallado': 120,
      'Huevo de corral': 2,
      Cebolla: 300,
      'Tinta de calamar': 3,
      'Vino blanco para cocinar': 150,
      'Aceite de oliva virgen extra': 80,
    },
    pasos: [
      'Picar el chipirón a cuchillo y mezclar con huevo y pan.',
      'Formar bolas de 30 g y dorarlas.',
      'Pochar la cebolla, mojar con vino y tinta, y triturar.',
      'Cocer las albóndigas en la salsa 12 minutos.',
    ],
  },
  {
    nombre: 'Chocolate con aceite y sal',
    categoria: 'Postres',
    raciones: 10,
    dificultad: 'Media',
    minutos: 30,
    foto: 'coulant',
    descripcion: 'Ganache fría con pan tostado.',
    lleva: {
      'Chocolate negro': 400,
      Nata: 400,
      'Hogaza de masa madre': 150,
      'Aceite de oliva virgen extra': 50,
      'Sal gorda': 5,
    },
    pasos: [
      'Verter la nata hirviendo sobre el chocolate y emulsionar.',
      'Enfriar 4 horas.',
      'Servir en quenelle con pan, aceite y sal.',
    ],
  },
]
