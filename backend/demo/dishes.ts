/** What the kitchen of the Bodega cooks: the menu's dishes, category by category. */

export interface Dish {
  /**
   * Serves as the key between the menu and its recipes: the recipe is stored under the same
   * string, and combina names dishes and drinks by it. Renaming a dish therefore means changing
   * its recipe's key and each combina that lists it, accents and brackets included. Names must
   * differ across the categories and the set-menu dishes as well; 'Dorada del día' and 'Dorada a
   * la plancha' share a picture but have separate recipes.
   */
  nombre: string
  /**
   * Text for the guest. No figure is tied to it, yet it makes promises that the recipe has to
   * keep: the solomillo's 220 g is 0.22 there, the entrecot's 350 g is 0.35, and the six croquetas
   * come from 60 pieces over 10 portions. The rices say that the price is per person, while their
   * recipes are cooked for 4. Change such a figure in both places.
   */
  descripcion: string
  /** Of one piece, or of the unit of weight. */
  precio: number
  /**
   * Left out, the price is for one piece or portion. With '100g' the 5.9 of the Rodaballo makes 59
   * a kilo, so a fish of 1.2 kg comes to 12 times 5.9, or 70.80; with 'kg' half a kilo of the
   * Dorada at 42 is 21. The recipe must be written for the same unit, since the margin sets one
   * against the other.
   */
  por?: 'kg' | '100g'
  /** The picture's file under `/demo/`. */
  foto: string
  /** Names of allergens with a blank between them. */
  alergenos?: string
  /**
   * One value at most, the stricter one: a vegan dish is not marked vegetarian too, so a search
   * for vegetarian dishes has to take both. Left out, nothing is claimed. It must agree with
   * alergenos and the recipe: the vegan dishes here carry no huevos, lacteos or pescado, while the
   * Patatas bravas, which list huevos, are only vegetarian. A new ingredient in a recipe can make
   * the mark untrue.
   */
  dieta?: 'vegana' | 'vegetariana'
  /** Names of option groups. */
  opciones?: string[]
  /** The kitchen station, where it is not that of the category. */
  estacion?: string
  /**
   * Either true or left out in the lists below, so test it for truth and not against false. It is
   * independent of puntos: the Croquetas de jamón and the Tarta de queso have both, the Flan
   * casero has points without it, and the Paella de marisco has it without points. A category may
   * have two such dishes, as Para picar does, or none, like Carnes.
   */
  destacado?: boolean
  /** What the club asks for it, in points. */
  puntos?: number
  /** Names of dishes that go well with it. */
  combina?: string[]
  /**
   * True for the three dishes of menuDishes, which stand apart from the categories, so code that
   * walks through dishes does not meet them. Once both lists are joined, this mark is what tells
   * them apart. They still have a price of their own, 7, 6.5 and 12, and a recipe like the others,
   * so a margin can be worked out for them.
   */
  soloMenus?: boolean
}

/**
 * Keyed by category name. Such keys keep the order in which they are written, so moving a block
 * changes the order in which the categories are walked. A new dish needs more than its entry here:
 * a recipe under the same nombre and a picture that exists, as the demo's tests look for the file
 * and for a margin between 20 and 90. In alergenos the blank separates, so a name of two words
 * takes an underscore: 'lacteos gluten frutos_secos' is three allergens, not four. None of these
 * dishes names an estacion, so the category's applies.
 */
export const dishes: Record<string, Dish[]> = {
  'Para picar': [
    {
      nombre: 'Croquetas de jamón',
      descripcion: 'Seis croquetas cremosas de jamón ibérico, fritas al momento.',
      precio: 9.5,
      foto: 'croquetas-jamon',
      alergenos: 'gluten lacteos huevos',
      destacado: true,
      puntos: 400,
      combina: ['Caña', 'Manzanilla (copa)'],
    },
    {
      nombre: 'Croquetas de chipirón',
      descripcion: 'Seis croquetas de chipirón en su tinta con un punto de alioli.',
      precio: 10.5,
      foto: 'croquetas-chipiron',
      alergenos: 'gluten lacteos huevos moluscos',
    },
    {
      nombre: 'Patatas bravas',
      descripcion: 'Patatas en dos cocciones con salsa brava casera y alioli.',
      precio: 6.9,
      foto: 'patatas-bravas',
      alergenos: 'huevos sulfitos',
      dieta: 'vegetariana',
    },
    {
      nombre: 'Tortilla de patatas',
      descripcion: 'De patata y cebolla pochada, hecha en el momento.',
      precio: 8,
      foto: 'tortilla',
      alergenos: 'huevos',
      dieta: 'vegetariana',
      opciones: ['Punto de la tortilla'],
    },
    {
      nombre: 'Pimientos de Padrón',
      descripcion: 'Fritos en aceite de oliva con sal en escamas. Alguno pica.',
      precio: 6.9,
      foto: 'pimientos',
      dieta: 'vegana',
    },
    {
      nombre: 'Calamares a la andaluza',
      descripcion: 'Calamar fresco de la bahía, frito en harina fina, con limón.',
      precio: 13.5,
      foto: 'calamares',
      alergenos: 'gluten moluscos',
      opciones: ['Salsas'],
    },
    {
      nombre: 'Boquerones fritos',
      descripcion: 'Boquerones de la lonja, abiertos y fritos al momento.',
      precio: 11,
      foto: 'boquerones-fritos',
      alergenos: 'gluten pescado',
    },
    {
      nombre: 'Pulpo a la brasa',
      descripcion: 'Pata de pulpo a la brasa sobre parmentier de patata y pimentón.',
      precio: 19.5,
      foto: 'pulpo',
      alergenos: 'moluscos lacteos',
      destacado: true,
      combina: ['Albariño (copa)'],
    },
    {
      nombre: 'Huevos rotos con jamón',
      descripcion: 'Huevos de corral sobre patatas fritas con jamón ibérico.',
      precio: 12.5,
      foto: 'huevos-rotos',
      alergenos: 'huevos',
    },
  ],

  Fríos: [
    {
      nombre: 'Ensaladilla',
      descripcion: 'Ensaladilla de la casa con ventresca de atún y picos.',
      precio: 7.8,
      foto: 'ensaladilla',
      alergenos: 'huevos pescado gluten',
      destacado: true,
    },
    {
      nombre: 'Tomate con ventresca',
      descripcion: 'Tomate de la huerta de Conil, ventresca de atún y cebolleta.',
      precio: 11.5,
      foto: 'ensalada-tomate',
      alergenos: 'pescado',
    },
    {
      nombre: 'Ensalada de la huerta',
      descripcion: 'Hojas tiernas, aguacate, tomate, zanahoria y vinagreta de naranja.',
      precio: 8.9,
      foto: 'ensalada',
      alergenos: 'mostaza',
      dieta: 'vegana',
    },
    {
      nombre: 'Gazpacho',
      descripcion: 'Gazpacho andaluz bien frío con su guarnición.',
      precio: 6.2,
      foto: 'gazpacho',
      alergenos: 'sulfitos',
      dieta: 'vegana',
    },
    {
      nombre: 'Boquerones en vinagre',
      descripcion: 'Con ajo, perejil y aceite de oliva virgen extra.',
      precio: 8.5,
      foto: 'boquerones-vinagre',
      alergenos: 'pescado sulfitos',
    },
    {
      nombre: 'Jamón ibérico',
      descripcion: 'De bellota, cortado a cuchillo, con pan con tomate.',
      precio: 22,
      foto: 'jamon',
      alergenos: 'gluten',
      combina: ['Manzanilla (copa)', 'Rioja crianza (copa)'],
    },
    {
      nombre: 'Tabla de quesos',
      descripcion: 'Payoyo, manchego curado, azul y torta con membrillo y nueces.',
      precio: 14.5,
      foto: 'quesos',
      alergenos: 'lacteos frutos_secos',
      dieta: 'vegetariana',
    },
    {
      nombre: 'Pan con tomate',
      descripcion: 'Pan de masa madre tostado, tomate rallado y aceite de oliva.',
      precio: 3.2,
      foto: 'pan-tomate',
      alergenos: 'gluten',
      dieta: 'vegana',
    },
  ],

  Mariscos: [
    {
      nombre: 'Gambas al ajillo',
      descripcion: 'En cazuela de barro con ajo, guindilla y mucho pan para mojar.',
      precio: 14,
      foto: 'gambas-ajillo',
      alergenos: 'crustaceos',
    },
    {
      nombre: 'Langostinos de Sanlúcar',
      descripcion: 'Doce langostinos a la plancha con sal gorda.',
      precio: 24,
      foto: 'langostinos',
      alergenos: 'crustaceos',
      destacado: true,
      combina: ['Manzanilla (copa)'],
    },
    {
      nombre: 'Mejillones al vapor',
      descripcion: 'Abiertos al vapor con laurel, pimienta y limón.',
      precio: 9.8,
      foto: 'mejillones',
      alergenos: 'moluscos',
    },
    {
      nombre: 'Almejas a la marinera',
      descripcion: 'Almeja fina con salsa de vino blanco, ajo y perejil.',
      precio: 18.5,
      foto: 'almejas',
      alergenos: 'moluscos sulfitos gluten',
    },
  ],

  Arroces: [
    {
      nombre: 'Paella de marisco',
      descripcion: 'Con gambas, mejillones y calamar. Precio por persona, 25 minutos.',
      precio: 18.5,
      foto: 'paella',
      alergenos: 'crustaceos moluscos pescado',
      destacado: true,
      combina: ['Albariño (botella)'],
    },
    {
      nombre: 'Arroz negro',
      descripcion: 'Con chipirones y su tinta, y alioli aparte. Precio por persona.',
      precio: 17.5,
      foto: 'arroz-negro',
      alergenos: 'moluscos pescado huevos',
    },
    {
      nombre: 'Fideuá',
      descripcion: 'Fideo fino tostado con rape y langostinos. Precio por persona.',
      precio: 16.9,
      foto: 'fideua',
      alergenos: 'gluten crustaceos pescado',
    },
    {
      nombre: 'Arroz de verduras',
      descripcion: 'Alcachofa, judía verde, pimiento y espárragos. Precio por persona.',
      precio: 15.5,
      foto: 'arroz-verduras',
      dieta: 'vegana',
    },
  ],

  Pescados: [
    {
      nombre: 'Lubina a la sal',
      descripcion: 'Lubina entera en costra de sal, abierta en la mesa.',
      precio: 22.5,
      foto: 'lubina',
      alergenos: 'pescado',
      opciones: ['Guarnición'],
    },
    {
      nombre: 'Merluza en salsa verde',
      descripcion: 'Lomo de merluza de pincho con almejas y espárragos.',
      precio: 18.9,
      foto: 'merluza',
      alergenos: 'pescado moluscos gluten sulfitos',
    },
    {
      nombre: 'Atún rojo a la plancha',
      descripcion: 'Lomo de atún de almadraba con sésamo y salsa de soja.',
      precio: 21.5,
      foto: 'atun',
      alergenos: 'pescado sesamo soja gluten',
      opciones: ['Punto'],
      destacado: true,
    },
    {
      nombre: 'Bacalao con tomate',
      descripcion: 'Bacalao confitado sobre tomate casero a fuego lento.',
      precio: 17.9,
      foto: 'bacalao',
      alergenos: 'pescado',
    },
  ],

  'De la lonja': [
    {
      nombre: 'Rodaballo salvaje',
      descripcion: 'Entero a la brasa con refrito de ajos. Según peso.',
      precio: 5.9,
      por: '100g',
      foto: 'rodaballo',
      alergenos: 'pescado',
    },
    {
      nombre: 'Dorada del día',
      descripcion: 'A la espalda o al horno con patatas. Según peso.',
      precio: 42,
      por: 'kg',
      foto: 'dorada',
      alergenos: 'pescado',
      opciones: ['Guarnición'],
    },
  ],

  Carnes: [
    {
      nombre: 'Solomillo',
      descripcion: 'Solomillo de ternera de 220 g a la brasa.',
      precio: 24,
      foto: 'solomillo',
      opciones: ['Punto', 'Guarnición', 'Salsas'],
      combina: ['Rioja crianza (copa)'],
    },
    {
      nombre: 'Entrecot de vaca madurada',
      descripcion: 'De 350 g, con cuarenta días de maduración.',
      precio: 23.5,
      foto: 'entrecot',
      opciones: ['Punto', 'Guarnición', 'Salsas'],
    },
    {
      nombre: 'Secreto ibérico',
      descripcion: 'A la brasa con patatas panaderas y mojo rojo.',
      precio: 17.9,
      foto: 'secreto',
      opciones: ['Guarnición'],
    },
    {
      nombre: 'Hamburguesa',
      descripcion: 'De vaca madurada con queso, cebolla y patatas fritas.',
      precio: 14.5,
      foto: 'hamburguesa',
      alergenos: 'gluten lacteos huevos sesamo mostaza',
      opciones: ['Punto', 'Extras de la hamburguesa'],
    },
    {
      nombre: 'Pollo de corral a la brasa',
      descripcion: 'Medio pollo marinado con limón, ajo y romero.',
      precio: 13.9,
      foto: 'pollo',
      opciones: ['Guarnición'],
    },
  ],

  Postres: [
    {
      nombre: 'Tarta de queso',
      descripcion: 'Al horno, cremosa por dentro, con frutos rojos.',
      precio: 6.8,
      foto: 'tarta-queso',
      alergenos: 'lacteos huevos gluten',
      destacado: true,
      puntos: 250,
    },
    {
      nombre: 'Coulant',
      descripcion: 'De chocolate negro con corazón fundido y helado de vainilla.',
      precio: 6.5,
      foto: 'coulant',
      alergenos: 'gluten lacteos huevos',
    },
    {
      nombre: 'Crema catalana',
      descripcion: 'Con azúcar quemado al momento.',
      precio: 5.5,
      foto: 'crema-catalana',
      alergenos: 'lacteos huevos',
    },
    {
      nombre: 'Flan casero',
      descripcion: 'De huevo, con nata montada.',
      precio: 4.9,
      foto: 'flan',
      alergenos: 'lacteos huevos',
      puntos: 180,
    },
    {
      nombre: 'Helado artesano',
      descripcion: 'Dos bolas a elegir, con barquillo.',
      precio: 4.8,
      foto: 'helado',
      alergenos: 'lacteos gluten frutos_secos',
      opciones: ['Sabores de helado'],
    },
    {
      nombre: 'Fruta de temporada',
      descripcion: 'Sandía, melón, naranja y fresas, según el día.',
      precio: 4.5,
      foto: 'fruta',
      dieta: 'vegana',
    },
  ],
}

/** Only for set menus. */
export const menuDishes: Dish[] = [
  {
    nombre: 'Lentejas estofadas',
    descripcion: 'Con verduras y chorizo.',
    precio: 7,
    foto: 'lentejas',
    soloMenus: true,
  },
  {
    nombre: 'Crema de calabaza',
    descripcion: 'Con pipas tostadas y aceite de oliva.',
    precio: 6.5,
    foto: 'crema-calabaza',
    dieta: 'vegana',
    soloMenus: true,
  },
  {
    nombre: 'Dorada a la plancha',
    descripcion: 'Con patata cocida y ensalada.',
    precio: 12,
    foto: 'dorada',
    alergenos: 'pescado',
    soloMenus: true,
  },
]
