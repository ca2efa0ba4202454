/** The Bodega's preparations, made in advance: a batch of each. */
import type { Product } from './pantry.ts'

/**
 * Holds the recipes for what the kitchen makes ahead, each with its yield, time, ingredients and
 * steps for one batch. The names of the bought products come from the pantry as a type, and the
 * names of the recipes here are joined to them in the type for ingredients, so that a dish can use
 * either. A misspelt ingredient thus fails when types are checked.
 */
export interface Component {
  /**
   * One of base, fondo, salsa, guarnición and masa so far. It is a plain string, so a misspelling
   * would pass as a new category.
   */
  categoria: string
  /**
   * What one batch gives, and the measure that all its ingredients have to be divided by: Sofrito
   * yields 2 kg from 2.5 of Tomate, so one kilo stands for 1.25. The unit can also be a count, as
   * the 12 porciones of Masa de coulant.
   */
  sale: [quantity: number, unit: string]
  /**
   * For the whole batch, and more than the cooking named in the steps: Fumet has 45, though it
   * cooks for 25.
   */
  minutos: number
  /**
   * Amounts for one batch, without a unit of their own: Alioli has 3 for eggs beside 0.75 for oil.
   * Only bought products are allowed, so a preparation cannot contain another one; Salsa verde
   * lists the fish for its stock, not Fumet. Water stands in the steps alone, and so does salt in
   * some recipes.
   */
  lleva: { [Name in Product]?: number }
  /**
   * In the order of work, one sentence or more for each step.
   */
  pasos: string[]
  /**
   * How long it keeps, what it contains that guests may not tolerate, or what to watch for. It is
   * free text and not derived from the ingredients, so a change there has to be carried over by
   * hand.
   */
  notas?: string
}

/**
 * With satisfies, each entry is checked as a Component while the keys stay known by name. A
 * declared Record<string, Component> would turn them into any string, and the type for ingredients
 * would accept every word. Renaming a key therefore shows up wherever a recipe uses the old name.
 * A key should not repeat the name of a product, since both share one set of names there. Each
 * entry also keeps its own narrow type, so code that reads notas from an entry without it must
 * treat it as a Component.
 */
export const components = {
  Sofrito: {
    categoria: 'base',
    sale: [2, 'kg'],
    minutos: 90,
    lleva: { Tomate: 2.5, Cebolla: 1, 'Pimiento rojo': 0.5, Ajo: 0.05, 'Aceite de oliva virgen extra': 0.25 },
    pasos: [
      'Pochar la cebolla y el pimiento muy picados, 40 minutos a fuego lento.',
      'Añadir el ajo y el tomate rallado y reducir hasta que fría en su aceite.',
    ],
    notas: 'Aguanta 5 días en cámara. Se congela bien en tarrinas de medio kilo.',
  },
  Fumet: {
    categoria: 'fondo',
    sale: [8, 'l'],
    minutos: 45,
    lleva: { 'Morralla para caldo': 3, Cebolla: 0.5, Zanahoria: 0.3, Perejil: 0.05, Tomate: 0.3 },
    pasos: [
      'Cubrir todo con agua fría y llevar a hervor suave.',
      'Espumar, cocer 25 minutos y colar enseguida.',
    ],
    notas: 'Lleva pescado. No más de 25 minutos: amarga.',
  },
  'Caldo de verduras': {
    categoria: 'fondo',
    sale: [6, 'l'],
    minutos: 60,
    lleva: { Cebolla: 0.8, Zanahoria: 0.8, Tomate: 0.4, 'Pimiento verde': 0.2, Perejil: 0.05 },
    pasos: ['Tostar la verdura en la olla.', 'Cubrir con agua, cocer 45 minutos y colar.'],
  },
  'Tomate frito': {
    categoria: 'salsa',
    sale: [3, 'kg'],
    minutos: 75,
    lleva: { Tomate: 4.2, Cebolla: 0.6, 'Aceite de oliva virgen extra': 0.3, Azúcar: 0.04 },
    pasos: ['Pochar la cebolla.', 'Añadir el tomate y cocer una hora a fuego lento.', 'Pasar por el chino.'],
  },
  'Salsa brava': {
    categoria: 'salsa',
    sale: [2, 'kg'],
    minutos: 50,
    lleva: {
      Tomate: 1.6,
      Cebolla: 0.6,
      Pimentón: 0.03,
      Harina: 0.04,
      'Vinagre de Jerez': 0.06,
      'Aceite de oliva virgen extra': 0.2,
    },
    pasos: [
      'Pochar la cebolla, apartar del fuego y añadir el pimentón y la harina.',
      'Mojar con el tomate, cocer 30 minutos, rectificar con vinagre y triturar.',
    ],
    notas: 'Lleva gluten. El pimentón, fuera del fuego: se quema.',
  },
  Alioli: {
    categoria: 'salsa',
    sale: [1, 'kg'],
    minutos: 10,
    lleva: {
      'Aceite de girasol': 0.75,
      'Aceite de oliva virgen extra': 0.1,
      'Huevo de corral': 3,
      Ajo: 0.04,
    },
    pasos: ['Triturar el huevo con el ajo y la sal.', 'Montar con el aceite a hilo.'],
    notas: 'Lleva huevo. Se gasta en el día.',
  },
  Mayonesa: {
    categoria: 'salsa',
    sale: [1, 'kg'],
    minutos: 10,
    lleva: { 'Aceite de girasol': 0.8, 'Huevo de corral': 3, Limón: 0.05 },
    pasos: ['Montar el huevo con el aceite a hilo y acabar con limón y sal.'],
    notas: 'Lleva huevo. Se gasta en el día.',
  },
  'Mojo rojo': {
    categoria: 'salsa',
    sale: [1, 'kg'],
    minutos: 20,
    lleva: {
      'Pimiento rojo': 0.6,
      Ajo: 0.06,
      Pimentón: 0.02,
      'Vinagre de Jerez': 0.1,
      'Aceite de oliva virgen extra': 0.3,
    },
    pasos: ['Asar el pimiento y pelarlo.', 'Triturar con el ajo, el pimentón, el vinagre y el aceite.'],
  },
  'Salsa verde': {
    categoria: 'salsa',
    sale: [1.5, 'l'],
    minutos: 25,
    lleva: {
      Perejil: 0.12,
      Ajo: 0.05,
      Harina: 0.05,
      'Vino blanco para cocinar': 0.3,
      'Morralla para caldo': 0.4,
      'Aceite de oliva virgen extra': 0.15,
    },
    pasos: [
      'Rehogar el ajo con la harina y mojar con el vino.',
      'Añadir el caldo de la morralla y cocer 10 minutos.',
      'Acabar con el perejil picado.',
    ],
    notas: 'Lleva pescado y gluten.',
  },
  'Vinagreta de naranja': {
    categoria: 'salsa',
    sale: [1, 'l'],
    minutos: 10,
    lleva: { Naranja: 0.6, Mostaza: 0.05, 'Vinagre de Jerez': 0.1, 'Aceite de oliva virgen extra': 0.55 },
    pasos: ['Reducir el zumo a la mitad y emulsionar en frío con lo demás.'],
  },
  Bechamel: {
    categoria: 'base',
    sale: [2.2, 'kg'],
    minutos: 35,
    lleva: { 'Leche entera': 2, Mantequilla: 0.2, Harina: 0.22, Cebolla: 0.15 },
    pasos: [
      'Rehogar la cebolla en la mantequilla y tostar la harina 5 minutos.',
      'Añadir la leche caliente poco a poco y cocer 20 minutos sin dejar de mover.',
    ],
    notas: 'Para croquetas: enfriar una noche en cámara, con film a piel.',
  },
  'Patatas fritas': {
    categoria: 'guarnición',
    sale: [5, 'kg'],
    minutos: 40,
    lleva: { Patata: 6.5, 'Aceite de girasol': 0.9, 'Sal gorda': 0.03 },
    pasos: ['Confitar a 130 °C durante 8 minutos y enfriar.', 'Freír a 185 °C al pase.'],
  },
  Parmentier: {
    categoria: 'guarnición',
    sale: [3, 'kg'],
    minutos: 45,
    lleva: { Patata: 2.8, 'Leche entera': 0.4, Mantequilla: 0.3 },
    pasos: ['Cocer la patata con piel, pelar y pasar en caliente.', 'Ligar con mantequilla y leche.'],
  },
  'Masa de coulant': {
    categoria: 'masa',
    sale: [12, 'porciones'],
    minutos: 25,
    lleva: { 'Chocolate negro': 0.45, Mantequilla: 0.35, 'Huevo de corral': 9, Azúcar: 0.22, Harina: 0.12 },
    pasos: [
      'Fundir el chocolate con la mantequilla.',
      'Montar los huevos con el azúcar, mezclar todo y llenar los moldes.',
    ],
    notas: 'En moldes, 3 días en cámara o un mes congelada.',
  },
} satisfies Record<string, Component>

/** Ingredients of a recipe: something bought or something made in advance. */
export type Used = { [Name in Product | keyof typeof components]?: number }
