/** Rice, fish and meat of the Bodega, and its desserts. */
import type { Dish } from './dish.ts'

/**
 * Dishes by the heading they stand under. `precio` is for one portion unless `por` names a weight:
 * the turbot at 5.9 per 100 g comes to 59 a kilo, while the sea bream's 42 is already for the
 * kilo. `alergenos` is one string with its words separated by spaces, so a name of two words needs
 * an underscore, as in `frutos_secos`. `opciones` and `combina` refer to option groups and to
 * another product by name. The random meals and the evening's orders also name dishes by these
 * exact strings, so a dish renamed here must be renamed there too.
 */
export const mains: Record<string, Dish[]> = {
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
