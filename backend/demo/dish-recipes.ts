/** The recipe of every dish and drink of the Bodega. What is sold by weight is written down for what its price is of. */
import type { Used } from './components.ts'

/**
 * Amounts, minutes and steps are for the whole batch of raciones, not for one portion: 2.2 of
 * Bechamel for 10 portions of croquetas come to 0.22 each. Change raciones and lleva together, or
 * the cost of a portion shifts. Only lleva is required, since the cost is worked out from it; a
 * drink that is just poured needs nothing more.
 */
interface DishRecipe {
  /** One, where nothing else stands. */
  raciones?: number
  /**
   * Working time of the batch, without the waiting that the steps ask for: croquetas take 60
   * although the mixture cools overnight, and boquerones en vinagre 40 although they are frozen
   * for 5 days. Left out where there is nothing to prepare; among the drinks only Zumo de naranja
   * has it, with 3.
   */
  minutos?: number
  /**
   * A key names something bought or a preparation of the house, such as Sofrito, and has to be
   * spelt the same way wherever it is used. The number carries no unit: eggs, buns and bottles
   * count in pieces, as in 6 for 'Huevo de corral', while weighed goods are in kilos, so 0.22 of
   * solomillo is the 220 g that the menu promises. Writing 220 there would make that line cost a
   * thousand times too much.
   */
  lleva: Used
  /**
   * The order is the order of work. The text is not tied to lleva, so figures in it have to be
   * kept in step by hand: 60 croquetas from 10 portions are six for each, as the menu says. Some
   * seasonings stand only here, such as the guindilla of the gambas or the romero of the chicken,
   * and so add nothing to the cost.
   */
  pasos?: string[]
  /**
   * Free text for the cook, but several notes repeat a figure from lleva and must change with it:
   * 240 g for the pulpo is its 0.24, 260 g for the langostinos is 0.26, and the paella's three and
   * a quarter parts of fumet are 1.3 to 0.4 of rice. For the fish sold by weight the note tells
   * what amount the recipe is for.
   */
  notas?: string
}

/**
 * Counted in bottles, as the whole bottle below is 1: six glasses use up one, and a glass carries
 * a sixth of its cost, about 0.167. Albariño and Rioja both take it from here, so one change of
 * the pour reaches both; the glass of manzanilla has its own figure, 0.1, and does not follow.
 */
const wineGlass = 1 / 6

/**
 * Recipes for the categories Para picar, Fríos and Mariscos, in the menu's order. A key has to
 * equal the dish's nombre letter for letter, accents included; the Record type accepts any string,
 * so the compiler does not notice a slip. What is made ahead gives a batch, what is made to order
 * leaves raciones out: the Ensaladilla's 2.2 of potato over 12 portions is about 0.183 each, while
 * the 0.4 in the Tortilla belongs to one. To compare two entries, divide by raciones first.
 */
const starters: Record<string, DishRecipe> = {
  'Croquetas de jamón': {
    raciones: 10,
    minutos: 60,
    lleva: {
      Bechamel: 2.2,
      'Recortes de jamón ibérico': 0.75,
      'Huevo de corral': 6,
      'Pan rallado': 0.5,
      'Aceite de girasol': 0.8,
    },
    pasos: [
      'Mezclar el jamón picado con la bechamel caliente y enfriar una noche.',
      'Bolear 60 piezas de 40 g y pasar por huevo y pan.',
      'Freír a 180 °C, 2 minutos.',
    ],
    notas: 'Seis por ración. Empanadas se congelan sin freír.',
  },
  'Croquetas de chipirón': {
    raciones: 10,
    minutos: 70,
    lleva: {
      Bechamel: 2.2,
      Chipirón: 1.1,
      'Tinta de calamar': 4,
      Alioli: 0.2,
      'Huevo de corral': 6,
      'Pan rallado': 0.5,
      'Aceite de girasol': 0.8,
    },
    pasos: [
      'Saltear el chipirón picado y añadir la tinta.',
      'Mezclar con la bechamel caliente y enfriar una noche.',
      'Bolear, empanar y freír a 180 °C. Un punto de alioli en cada una.',
    ],
  },
  'Patatas bravas': {
    minutos: 8,
    lleva: { 'Patatas fritas': 0.35, 'Salsa brava': 0.09, Alioli: 0.05 },
    pasos: ['Freír la patata ya confitada a 185 °C.', 'Salsear con brava y alioli al pase.'],
  },
  'Tortilla de patatas': {
    minutos: 15,
    lleva: { Patata: 0.4, Cebolla: 0.15, 'Huevo de corral': 5, 'Aceite de oliva virgen extra': 0.08 },
    pasos: [
      'Pochar patata y cebolla a fuego suave y escurrir.',
      'Mezclar con el huevo batido y reposar 5 minutos.',
      'Cuajar a fuego vivo, un minuto por lado si la piden jugosa.',
    ],
  },
  'Pimientos de Padrón': {
    minutos: 5,
    lleva: { 'Pimiento de Padrón': 0.2, 'Aceite de oliva virgen extra': 0.04, 'Sal gorda': 0.003 },
    pasos: ['Freír en aceite muy caliente hasta que salga ampolla, escurrir y salar.'],
  },
  'Calamares a la andaluza': {
    minutos: 8,
    lleva: { Calamar: 0.22, 'Harina de fritura': 0.05, 'Aceite de girasol': 0.1, Limón: 0.05 },
    pasos: ['Secar bien el calamar, enharinar y sacudir.', 'Freír a 190 °C, un minuto.'],
  },
  'Boquerones fritos': {
    minutos: 10,
    lleva: { Boquerón: 0.22, 'Harina de fritura': 0.05, 'Aceite de girasol': 0.1, Limón: 0.05 },
    pasos: ['Abrir, quitar la espina y enharinar.', 'Freír a 190 °C en tandas cortas.'],
  },
  'Pulpo a la brasa': {
    minutos: 12,
    lleva: {
      'Pata de pulpo cocida': 0.24,
      Parmentier: 0.15,
      Pimentón: 0.002,
      'Aceite de oliva virgen extra': 0.02,
    },
    pasos: ['Marcar la pata a la brasa, 3 minutos por lado.', 'Servir sobre la parmentier con pimentón.'],
    notas: 'Pesar la pata: por encima de 240 g no deja margen.',
  },
  'Huevos rotos con jamón': {
    minutos: 10,
    lleva: {
      'Huevo de corral': 2,
      'Patatas fritas': 0.3,
      'Jamón ibérico de bellota': 0.03,
      'Aceite de oliva virgen extra': 0.03,
    },
    pasos: ['Freír la patata y los huevos con puntilla.', 'Romper los huevos y cubrir con el jamón.'],
  },
  Ensaladilla: {
    raciones: 12,
    minutos: 60,
    lleva: {
      Patata: 2.2,
      Zanahoria: 0.4,
      'Judía verde': 0.3,
      'Huevo de corral': 6,
      Mayonesa: 0.8,
      'Ventresca de atún en aceite': 0.4,
      Picos: 0.3,
    },
    pasos: [
      'Cocer la patata con piel, y la verdura y el huevo aparte.',
      'Picar, ligar con la mayonesa en frío y coronar con la ventresca.',
    ],
    notas: 'Se gasta en el día.',
  },
  'Tomate con ventresca': {
    minutos: 5,
    lleva: {
      'Tomate de Conil': 0.3,
      'Ventresca de atún en aceite': 0.06,
      Cebolleta: 0.04,
      'Aceite de oliva virgen extra': 0.03,
    },
    pasos: ['Pelar el tomate y cortarlo en gajos.', 'Aliñar en el último momento.'],
  },
  'Ensalada de la huerta': {
    minutos: 6,
    lleva: {
      'Hojas tiernas': 0.08,
      Aguacate: 0.1,
      Tomate: 0.1,
      Zanahoria: 0.05,
      'Vinagreta de naranja': 0.04,
    },
    pasos: ['Aliñar las hojas y montar lo demás encima.'],
  },
  Gazpacho: {
    raciones: 10,
    minutos: 20,
    lleva: {
      Tomate: 2.5,
      Pepino: 0.3,
      'Pimiento verde': 0.3,
      Ajo: 0.02,
      'Hogaza de masa madre': 0.2,
      'Aceite de oliva virgen extra': 0.3,
      'Vinagre de Jerez': 0.08,
    },
    pasos: ['Triturar todo menos el aceite.', 'Emulsionar con el aceite, colar y enfriar 4 horas.'],
  },
  'Boquerones en vinagre': {
    raciones: 8,
    minutos: 40,
    lleva: {
      Boquerón: 1,
      'Vinagre de Jerez': 0.6,
      Ajo: 0.05,
      Perejil: 0.03,
      'Aceite de oliva virgen extra': 0.4,
    },
    pasos: [
      'Filetear y congelar 5 días a −20 °C.',
      'Cubrir con vinagre y sal 5 horas.',
      'Escurrir y guardar en aceite con ajo y perejil.',
    ],
    notas: 'Sin congelar no se sirve: anisakis.',
  },
  'Jamón ibérico': {
    minutos: 8,
    lleva: {
      'Jamón ibérico de bellota': 0.1,
      'Hogaza de masa madre': 0.08,
      Tomate: 0.05,
      'Aceite de oliva virgen extra': 0.01,
    },
    pasos: ['Cortar lonchas finas de un bocado.', 'Servir templado, con el pan con tomate aparte.'],
  },
  'Tabla de quesos': {
    minutos: 6,
    lleva: {
      'Queso payoyo': 0.05,
      'Manchego curado': 0.05,
      'Queso azul': 0.04,
      'Torta de oveja': 0.04,
      Membrillo: 0.04,
      Nueces: 0.02,
      Picos: 0.03,
    },
    pasos: ['Sacar los quesos de la cámara 20 minutos antes.', 'Montar del más suave al más fuerte.'],
  },
  'Pan con tomate': {
    minutos: 4,
    lleva: { 'Hogaza de masa madre': 0.14, Tomate: 0.08, 'Aceite de oliva virgen extra': 0.015 },
    pasos: ['Tostar el pan, cubrir con tomate rallado y regar con aceite.'],
  },
  'Gambas al ajillo': {
    minutos: 8,
    lleva: {
      Gamba: 0.15,
      Ajo: 0.015,
      'Aceite de oliva virgen extra': 0.06,
      'Hogaza de masa madre': 0.1,
      Perejil: 0.003,
    },
    pasos: [
      'Dorar el ajo y la guindilla en la cazuela.',
      'Añadir la gamba pelada, 2 minutos, y servir hirviendo.',
    ],
  },
  'Langostinos de Sanlúcar': {
    minutos: 8,
    lleva: { 'Langostino de Sanlúcar': 0.26, 'Sal gorda': 0.02, 'Aceite de oliva virgen extra': 0.01 },
    pasos: ['Plancha muy caliente con sal gorda, un minuto y medio por lado.'],
    notas: 'Doce piezas, unos 260 g. La lonja ha subido y la carta no.',
  },
  'Mejillones al vapor': {
    minutos: 10,
    lleva: { Mejillón: 0.7, Limón: 0.06, 'Vino blanco para cocinar': 0.05 },
    pasos: ['Limpiar y quitar las barbas.', 'Abrir tapados a fuego fuerte, con laurel y pimienta.'],
  },
  'Almejas a la marinera': {
    minutos: 12,
    lleva: { 'Almeja fina': 0.28, 'Salsa verde': 0.12, 'Vino blanco para cocinar': 0.05 },
    pasos: ['Purgar 2 horas en agua con sal.', 'Abrir con el vino y ligar con la salsa.'],
  },
}

/**
 * Rices, fish, meat and desserts, then the three dishes kept for set menus. The rices are cooked
 * for 4 but priced per person, so 0.4 of rice is 100 g for each guest. For the two fish sold by
 * weight the recipe covers the unit of the price: 0.1 of Rodaballo against 5.9 for 100 g, 1 of
 * Dorada against 42 for a kilo. If por changes for one of them, its amounts must be scaled by ten
 * as well, or cost and price no longer speak of the same quantity.
 */
const mains: Record<string, DishRecipe> = {
  'Paella de marisco': {
    raciones: 4,
    minutos: 35,
    lleva: {
      'Arroz bomba': 0.4,
      Fumet: 1.3,
      Sofrito: 0.2,
      Gamba: 0.3,
      Mejillón: 0.4,
      Calamar: 0.35,
      'Sobre de azafrán': 0.3,
      'Aceite de oliva virgen extra': 0.08,
    },
    pasos: [
      'Marcar la gamba y reservar. Dorar el calamar.',
      'Añadir el sofrito y el arroz, y nacarar 2 minutos.',
      'Mojar con el fumet hirviendo: 8 minutos fuerte y 9 suave.',
      'Colocar el marisco al final y reposar 4 minutos.',
    ],
    notas: 'No se mueve el arroz. Fumet: tres partes y un cuarto por una de arroz.',
  },
  'Arroz negro': {
    raciones: 4,
    minutos: 35,
    lleva: {
      'Arroz bomba': 0.4,
      Fumet: 1.3,
      Sofrito: 0.2,
      Chipirón: 0.75,
      'Tinta de calamar': 4,
      Alioli: 0.12,
      'Aceite de oliva virgen extra': 0.08,
    },
    pasos: [
      'Dorar el chipirón y añadir el sofrito.',
      'Nacarar el arroz, disolver la tinta en el fumet y mojar.',
      'Cocer 17 minutos, reposar y servir con el alioli aparte.',
    ],
  },
  Fideuá: {
    raciones: 4,
    minutos: 30,
    lleva: {
      'Fideo fino': 0.4,
      Fumet: 1.1,
      Sofrito: 0.2,
      Rape: 0.35,
      Gamba: 0.25,
      Alioli: 0.1,
      'Aceite de oliva virgen extra': 0.08,
    },
    pasos: [
      'Tostar el fideo y reservar.',
      'Sofreír el rape, añadir fideo y fumet, y acabar 3 minutos al horno.',
    ],
  },
  'Arroz de verduras': {
    raciones: 4,
    minutos: 40,
    lleva: {
      'Arroz bomba': 0.4,
      'Caldo de verduras': 1.3,
      Sofrito: 0.2,
      Alcachofa: 0.45,
      'Judía verde': 0.3,
      'Pimiento rojo': 0.25,
      'Espárrago verde': 0.35,
      'Sobre de azafrán': 0.3,
      'Aceite de oliva virgen extra': 0.1,
    },
    pasos: ['Saltear la verdura por tandas.', 'Añadir sofrito, arroz y caldo. 17 minutos y reposo.'],
  },
  'Lubina a la sal': {
    minutos: 35,
    lleva: { Lubina: 0.5, 'Sal gorda': 1.2, 'Patatas fritas': 0.18, 'Aceite de oliva virgen extra': 0.02 },
    pasos: [
      'Cubrir entera, sin escamar, con sal húmeda.',
      'Hornear a 200 °C, 20 minutos, y abrir en la mesa.',
    ],
  },
  'Merluza en salsa verde': {
    minutos: 15,
    lleva: {
      'Merluza de pincho': 0.2,
      'Almeja fina': 0.06,
      'Salsa verde': 0.15,
      'Espárrago verde': 0.05,
      'Aceite de oliva virgen extra': 0.02,
    },
    pasos: ['Marcar el lomo por la piel.', 'Acabar en la salsa con las almejas, 4 minutos.'],
  },
  'Atún rojo a la plancha': {
    minutos: 8,
    lleva: { 'Atún rojo de almadraba': 0.2, 'Salsa de soja': 0.03, Sésamo: 0.01, 'Hojas tiernas': 0.03 },
    pasos: ['Plancha muy caliente, 40 segundos por cara.', 'Cortar en tacos, sésamo y soja.'],
  },
  'Bacalao con tomate': {
    minutos: 20,
    lleva: { 'Bacalao desalado': 0.2, 'Tomate frito': 0.15, 'Aceite de oliva virgen extra': 0.08 },
    pasos: ['Confitar a 65 °C, 12 minutos.', 'Servir sobre el tomate caliente.'],
  },
  'Rodaballo salvaje': {
    minutos: 25,
    lleva: { 'Rodaballo salvaje': 0.1, Ajo: 0.002, 'Aceite de oliva virgen extra': 0.008 },
    pasos: ['A la brasa por la piel oscura, 9 minutos, y 6 por la blanca.', 'Regar con el refrito de ajos.'],
    notas: 'Por cada 100 g de pieza entera.',
  },
  'Dorada del día': {
    minutos: 25,
    lleva: { Dorada: 1, 'Patatas fritas': 0.4, Ajo: 0.01, 'Aceite de oliva virgen extra': 0.06 },
    pasos: ['Abrir a la espalda y marcar por la piel.', 'Acabar con un refrito de ajo.'],
    notas: 'Por cada kilo de pieza entera.',
  },
  Solomillo: {
    minutos: 14,
    lleva: { 'Solomillo de ternera': 0.22, 'Patatas fritas': 0.18, 'Sal gorda': 0.004 },
    pasos: ['Atemperar 30 minutos.', 'Brasa fuerte, al punto que pidan, y 3 minutos de reposo.'],
  },
  'Entrecot de vaca madurada': {
    minutos: 15,
    lleva: { 'Entrecot de vaca madurada': 0.35, 'Patatas fritas': 0.18, 'Sal gorda': 0.005 },
    pasos: ['Atemperar una hora.', 'Brasa fuerte, 3 minutos por lado, y reposar en caliente.'],
    notas: 'El precio no se ha tocado desde que subió la vaca.',
  },
  'Secreto ibérico': {
    minutos: 12,
    lleva: { 'Secreto ibérico': 0.24, 'Patatas fritas': 0.2, 'Mojo rojo': 0.05 },
    pasos: ['Brasa media, 4 minutos por lado.', 'Filetear a contraveta. El mojo, aparte.'],
  },
  Hamburguesa: {
    minutos: 12,
    lleva: {
      'Picada de vaca madurada': 0.2,
      'Pan de hamburguesa': 1,
      Cheddar: 0.04,
      Cebolla: 0.06,
      Mayonesa: 0.02,
      Mostaza: 0.01,
      'Patatas fritas': 0.2,
    },
    pasos: [
      'Formar sin apretar y salar al momento.',
      'Plancha fuerte, fundir el queso y montar en pan tostado.',
    ],
  },
  'Pollo de corral a la brasa': {
    minutos: 40,
    lleva: { 'Pollo de corral': 0.7, Limón: 0.05, Ajo: 0.01, 'Patatas fritas': 0.18 },
    pasos: [
      'Marinar una noche con limón, ajo y romero.',
      'Brasa suave por el hueso, 25 minutos, y dorar la piel.',
    ],
  },
  'Tarta de queso': {
    raciones: 12,
    minutos: 75,
    lleva: {
      'Queso crema': 1.2,
      Nata: 0.6,
      'Huevo de corral': 8,
      Azúcar: 0.35,
      Harina: 0.03,
      'Frutos rojos': 0.4,
    },
    pasos: [
      'Mezclar todo en frío, sin montar.',
      'Hornear a 210 °C, 35 minutos: el centro tiembla.',
      'Reposar 6 horas fuera de la cámara.',
    ],
  },
  Coulant: {
    minutos: 12,
    lleva: { 'Masa de coulant': 1, 'Helado artesano': 0.06 },
    pasos: ['Hornear a 210 °C, 8 minutos.', 'Desmoldar y servir enseguida con la bola de vainilla.'],
  },
  'Crema catalana': {
    raciones: 10,
    minutos: 40,
    lleva: { 'Leche entera': 1.2, Nata: 0.3, 'Huevo de corral': 12, Azúcar: 0.35, Limón: 0.1 },
    pasos: [
      'Infusionar la leche con limón y canela.',
      'Ligar con las yemas a 84 °C y enfriar.',
      'Quemar al pase.',
    ],
  },
  'Flan casero': {
    raciones: 12,
    minutos: 70,
    lleva: { 'Huevo de corral': 14, 'Leche entera': 1.3, Azúcar: 0.5, Nata: 0.4 },
    pasos: [
      'Caramelo en los moldes.',
      'Al baño maría a 150 °C, 45 minutos.',
      'Enfriar y servir con la nata montada.',
    ],
  },
  'Helado artesano': { minutos: 2, lleva: { 'Helado artesano': 0.14, Barquillo: 1 } },
  'Fruta de temporada': {
    minutos: 6,
    lleva: { Sandía: 0.15, Melón: 0.15, Naranja: 0.15, Fresa: 0.1 },
    pasos: ['Pelar y cortar al momento.'],
  },
  'Lentejas estofadas': {
    raciones: 12,
    minutos: 70,
    lleva: { 'Lenteja pardina': 1, Chorizo: 0.5, Sofrito: 0.4, Zanahoria: 0.4, Patata: 0.5 },
    pasos: [
      'Cubrir con agua fría y asustar dos veces.',
      'Cocer 45 minutos con el chorizo y añadir el sofrito.',
    ],
  },
  'Crema de calabaza': {
    raciones: 10,
    minutos: 45,
    lleva: {
      Calabaza: 2,
      Cebolla: 0.4,
      Patata: 0.3,
      'Caldo de verduras': 1.5,
      'Pipas de calabaza': 0.1,
      'Aceite de oliva virgen extra': 0.12,
    },
    pasos: ['Asar la calabaza.', 'Cocer 15 minutos con el caldo, triturar y colar.'],
  },
  'Dorada a la plancha': {
    minutos: 12,
    lleva: { Dorada: 0.32, Patata: 0.15, 'Hojas tiernas': 0.03, 'Aceite de oliva virgen extra': 0.02 },
    pasos: ['Plancha por la piel, 5 minutos, y uno por la carne.'],
  },
}

/**
 * Some entries are counted and others measured: a bottle of water or cola is 1, a Caña takes 0.21
 * of draught beer and a Jarra 0.52. Coffee is in kilos, so 0.009 is 9 g a cup. Glass and bottle of
 * the same wine are two products with their own names, drawing on one ingredient; the names with
 * (copa) and (botella) are also what combina in the menu refers to. No drink sets raciones, so the
 * amounts are for a single one.
 */
const drinks: Record<string, DishRecipe> = {
  'Agua mineral': { lleva: { 'Agua mineral, medio litro': 1 } },
  'Agua con gas': { lleva: { 'Agua con gas, medio litro': 1 } },
  'Refresco de cola': { lleva: { 'Botellín de cola': 1 } },
  'Refresco de naranja': { lleva: { 'Botellín de naranja': 1 } },
  Tónica: { lleva: { 'Botellín de tónica': 1, Limón: 0.02 } },
  'Zumo de naranja': { minutos: 3, lleva: { Naranja: 0.7 } },
  Caña: { lleva: { 'Cerveza de barril': 0.21 } },
  Jarra: { lleva: { 'Cerveza de barril': 0.52 } },
  'Clara con limón': { lleva: { 'Cerveza de barril': 0.2, 'Refresco de limón': 0.13 } },
  'Cerveza sin alcohol': { lleva: { 'Botellín sin alcohol': 1 } },
  'Manzanilla (copa)': { lleva: { 'Manzanilla de Sanlúcar': 0.1 } },
  'Albariño (copa)': { lleva: { Albariño: wineGlass } },
  'Albariño (botella)': { lleva: { Albariño: 1 } },
  'Rioja crianza (copa)': { lleva: { 'Rioja crianza': wineGlass } },
  'Rioja crianza (botella)': { lleva: { 'Rioja crianza': 1 } },
  'Tinto de verano': { lleva: { 'Tinto de mesa': 0.2, 'Refresco de limón': 0.2, Limón: 0.02 } },
  'Café solo': { lleva: { 'Café en grano': 0.009, Azúcar: 0.008 } },
  Cortado: { lleva: { 'Café en grano': 0.009, 'Leche entera': 0.03, Azúcar: 0.008 } },
  'Café con leche': { lleva: { 'Café en grano': 0.009, 'Leche entera': 0.15, Azúcar: 0.008 } },
  Infusión: { lleva: { 'Bolsita de infusión': 1, Azúcar: 0.008 } },
}

/**
 * Merged into one list keyed by name, so that a recipe is found without knowing its group. A name
 * standing in two groups would lose its earlier recipe without a word, as the later spread wins:
 * drinks over mains, mains over starters. At present no name is repeated. Looking up a name that
 * is not here gives undefined. The merge is shallow: the recipes are the same objects as in the
 * three lists above, so a caller that changes one changes it for everybody.
 */
export const dishRecipes = { ...starters, ...mains, ...drinks }
