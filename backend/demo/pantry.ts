/** Products that the kitchen and the bar of the Bodega buy, and their suppliers. */

interface Bought {
  /** The price of one unit, without tax. */
  kg?: number
  /**
   * A product has exactly one of `kg`, `l` and `ud`. The key is at once the unit in which it is
   * bought and the place of its price.
   */
  l?: number
  /**
   * For what is counted by the piece: an egg at 0.24, a bottle at 7.2.
   */
  ud?: number
  /** Lost when it is cleaned and cut, in per cent. */
  merma?: number
  /** How many are ordered every time. */
  pide?: number
  /**
   * What is in stock, in the product's own unit: 2.5 for 'Gamba' is kilos, 210 for 'Huevo de
   * corral' is pieces. Left out, the stock is stored as null, which is not the same as 0.
   */
  hay?: number
  /**
   * The stock below which the product runs short, in the same unit as `hay`. 'Gamba' has 2.5 of a
   * minimum of 4, while 'Mejillón' has 8 of 5. In this list the two fields come together or not at
   * all.
   */
  minimo?: number
}

/**
 * Its name is not a field but the key in `suppliers`; that key is also what the supplier's id is
 * made from.
 */
export interface Supplier {
  telefono: string
  email: string
  contacto: string
  /**
   * Letters of the delivery days with one space between them. recipes.ts splits the text at each
   * space, so 'L X V' becomes three entries and a double space would add an empty one.
   */
  reparto: string
  /**
   * For whoever places the order; stored as null when left out.
   */
  notas?: string
  /**
   * Given once for the supplier and copied to all of its products in `pantry`, so a product of
   * another category needs another supplier.
   */
  categoria: string
  /**
   * Keyed by the product's name, which has to be unique across all suppliers and not just within
   * one: the ingredient's id is made from the name alone, and recipes and orders refer to it by
   * that name.
   */
  productos: Record<string, Bought>
}

/**
 * Checked with `satisfies` and not annotated, so that TypeScript keeps the exact names of
 * suppliers and products. Annotated as a record of strings, `Product` would be any string, and a
 * misspelt ingredient in the recipe book or a wrong supplier in the purchase orders would compile.
 */
export const suppliers = {
  'Pescados La Lonja': {
    telefono: '+34 600 100 201',
    email: 'pedidos@lalonja.example',
    contacto: 'Curro',
    reparto: 'M X J V S',
    notas: 'Pedir antes de las 20:00. Lo que no traiga la subasta lo avisa a las 7.',
    categoria: 'Pescado y marisco',
    productos: {
      Gamba: { kg: 13.5, merma: 45, pide: 6, hay: 2.5, minimo: 4 },
      'Langostino de Sanlúcar': { kg: 66, pide: 4, hay: 5, minimo: 3 },
      Mejillón: { kg: 3.2, merma: 10, pide: 10, hay: 8, minimo: 5 },
      'Almeja fina': { kg: 22, pide: 4, hay: 3, minimo: 2 },
      Calamar: { kg: 11.5, merma: 30, pide: 8, hay: 6, minimo: 4 },
      Chipirón: { kg: 9.8, merma: 25 },
      Boquerón: { kg: 6.5, merma: 35, pide: 5, hay: 1.5, minimo: 3 },
      'Pata de pulpo cocida': { kg: 41 },
      Lubina: { kg: 12.8, pide: 6 },
      'Merluza de pincho': { kg: 15.5, merma: 45 },
      'Atún rojo de almadraba': { kg: 34, merma: 8 },
      'Bacalao desalado': { kg: 16.5, merma: 5 },
      'Rodaballo salvaje': { kg: 32 },
      Dorada: { kg: 9.8, pide: 8 },
      Rape: { kg: 16.5, merma: 50 },
      'Morralla para caldo': { kg: 4.2 },
    },
  },
  'Frutas y Verduras Remedios': {
    telefono: '+34 600 100 202',
    email: 'remedios@huerta.example',
    contacto: 'Remedios',
    reparto: 'L X V',
    categoria: 'Fruta y verdura',
    productos: {
      Tomate: { kg: 1.6, merma: 8, pide: 20, hay: 9, minimo: 12 },
      'Tomate de Conil': { kg: 3.1, merma: 8, pide: 8 },
      Cebolla: { kg: 0.95, merma: 12, pide: 15, hay: 14, minimo: 6 },
      Cebolleta: { kg: 2.4, merma: 25 },
      Ajo: { kg: 5.2, merma: 15, pide: 2 },
      Patata: { kg: 0.85, merma: 18, pide: 50, hay: 38, minimo: 25 },
      'Pimiento rojo': { kg: 2.1, merma: 20 },
      'Pimiento verde': { kg: 1.9, merma: 18 },
      'Pimiento de Padrón': { kg: 6.8, merma: 2 },
      Zanahoria: { kg: 0.9, merma: 15 },
      Pepino: { kg: 1.3, merma: 15 },
      Alcachofa: { kg: 3.2, merma: 55 },
      'Judía verde': { kg: 3.4, merma: 10 },
      'Espárrago verde': { kg: 5.5, merma: 25 },
      Calabaza: { kg: 1.2, merma: 25 },
      'Hojas tiernas': { kg: 8.5, merma: 5 },
      Aguacate: { kg: 4.8, merma: 30 },
      Limón: { kg: 1.7, pide: 5, hay: 4, minimo: 2 },
      Naranja: { kg: 1.2, pide: 15 },
      Perejil: { kg: 7, merma: 30 },
      Sandía: { kg: 0.9, merma: 35 },
      Melón: { kg: 1.2, merma: 40 },
      Fresa: { kg: 4.2, merma: 6 },
    },
  },
  'Carnes de la Sierra': {
    telefono: '+34 600 100 203',
    email: 'pedidos@carnesdelasierra.example',
    contacto: 'Manuel',
    reparto: 'M V',
    notas: 'El entrecot, con dos días de antelación.',
    categoria: 'Carne y embutido',
    productos: {
      'Jamón ibérico de bellota': { kg: 52, merma: 52 },
      'Recortes de jamón ibérico': { kg: 18.5, pide: 3, hay: 2, minimo: 1 },
      'Solomillo de ternera': { kg: 32, merma: 18, pide: 5, hay: 4, minimo: 3 },
      'Entrecot de vaca madurada': { kg: 32, merma: 12 },
      'Secreto ibérico': { kg: 15.5, merma: 8 },
      'Picada de vaca madurada': { kg: 12.5, pide: 5 },
      'Pollo de corral': { kg: 5.6, pide: 12, hay: 6, minimo: 8 },
      Chorizo: { kg: 8.5 },
    },
  },
  'Lácteos El Prado': {
    telefono: '+34 600 100 204',
    email: 'reparto@elprado.example',
    contacto: 'Inés',
    reparto: 'L J',
    categoria: 'Huevos y lácteos',
    productos: {
      'Huevo de corral': { ud: 0.24, pide: 180, hay: 210, minimo: 120 },
      'Leche entera': { l: 0.95, pide: 24, hay: 18, minimo: 12 },
      Nata: { l: 4.2, pide: 6 },
      Mantequilla: { kg: 8.9 },
      'Queso crema': { kg: 6.8, pide: 4 },
      Cheddar: { kg: 9.5 },
      'Queso payoyo': { kg: 21, merma: 5 },
      'Manchego curado': { kg: 17.5, merma: 5 },
      'Queso azul': { kg: 14.5 },
      'Torta de oveja': { kg: 25 },
      'Helado artesano': { l: 7.6 },
    },
  },
  'Ultramarinos Bahía': {
    telefono: '+34 600 100 205',
    email: 'almacen@ultramarinosbahia.example',
    contacto: 'Paqui',
    reparto: 'J',
    notas: 'Portes gratis desde 120 €.',
    categoria: 'Despensa',
    productos: {
      'Aceite de oliva virgen extra': { l: 7.8, pide: 15, hay: 11, minimo: 10 },
      'Aceite de girasol': { l: 1.75, pide: 25, hay: 8, minimo: 15 },
      'Vinagre de Jerez': { l: 3.4 },
      'Vino blanco para cocinar': { l: 2.1 },
      'Arroz bomba': { kg: 3.6, pide: 10, hay: 12, minimo: 6 },
      'Fideo fino': { kg: 1.9 },
      'Lenteja pardina': { kg: 2.3 },
      Harina: { kg: 0.85 },
      'Harina de fritura': { kg: 1.35 },
      'Pan rallado': { kg: 1.8 },
      Azúcar: { kg: 1.15 },
      'Sal gorda': { kg: 0.45 },
      Pimentón: { kg: 14 },
      'Sobre de azafrán': { ud: 3.9 },
      'Tinta de calamar': { ud: 0.4 },
      'Ventresca de atún en aceite': { kg: 36 },
      Mostaza: { kg: 4.2 },
      'Salsa de soja': { l: 5.5 },
      Sésamo: { kg: 6.8 },
      'Pipas de calabaza': { kg: 9 },
      'Frutos rojos': { kg: 8.9 },
      'Chocolate negro': { kg: 12.5 },
      Membrillo: { kg: 5.8 },
      Nueces: { kg: 11 },
      Barquillo: { ud: 0.12 },
      'Café en grano': { kg: 19.5, pide: 5, hay: 3, minimo: 4 },
      'Bolsita de infusión': { ud: 0.19 },
    },
  },
  'Horno La Espiga': {
    telefono: '+34 600 100 206',
    email: 'horno@laespiga.example',
    contacto: 'Antonio',
    reparto: 'L M X J V S D',
    categoria: 'Pan',
    productos: {
      'Hogaza de masa madre': { kg: 4.6, pide: 8 },
      'Pan de hamburguesa': { ud: 0.42, pide: 36 },
      Picos: { kg: 5.5 },
    },
  },
  'Bodegas del Estrecho': {
    telefono: '+34 600 100 207',
    email: 'pedidos@bodegasdelestrecho.example',
    contacto: 'Lola',
    reparto: 'X',
    categoria: 'Bebida',
    productos: {
      'Agua mineral, medio litro': { ud: 0.42, pide: 96, hay: 120, minimo: 72 },
      'Agua con gas, medio litro': { ud: 0.56 },
      'Botellín de cola': { ud: 0.84, pide: 72, hay: 40, minimo: 48 },
      'Botellín de naranja': { ud: 0.84 },
      'Botellín de tónica': { ud: 0.8 },
      'Refresco de limón': { l: 1.1 },
      'Cerveza de barril': { l: 2.5, pide: 90, hay: 75, minimo: 60 },
      'Botellín sin alcohol': { ud: 0.74 },
      'Manzanilla de Sanlúcar': { l: 7.6 },
      Albariño: { ud: 7.2, pide: 12, hay: 14, minimo: 8 },
      'Rioja crianza': { ud: 5.9, pide: 12, hay: 17, minimo: 8 },
      'Tinto de mesa': { l: 2.2 },
    },
  },
} satisfies Record<string, Supplier>

/**
 * The inferred type, with every key as a literal. It exists so that `Product` can look inside each
 * supplier.
 */
type Suppliers = typeof suppliers
/**
 * The union of all product names. It takes the keys supplier by supplier and then joins them by
 * indexing with all supplier names. Asking for the keys of all the `productos` objects at once
 * would give just the names that every supplier shares, which is none.
 */
export type Product = { [Name in keyof Suppliers]: keyof Suppliers[Name]['productos'] }[keyof Suppliers]

/** Every product that is bought, with its supplier. */
export const pantry = Object.entries<Supplier>(suppliers).flatMap(([supplier, { categoria, productos }]) =>
  Object.entries(productos).map(([nombre, { merma, pide, hay, minimo, ...price }]) => {
    // With the four other fields taken out, `price` holds nothing but the unit and its price:
    // 'Gamba' leaves `{ kg: 13.5 }`, read as unit 'kg' and price 13.5. A field added to `Bought`
    // must be taken out above as well, or it may be read as the unit. A product without a price
    // would fail here, as there is no first entry.
    const [unidad, precio] = Object.entries(price)[0]
    // `Object.entries` widens the names to string, and the cast restores them, which purchases.ts
    // needs to look up a quantity by `nombre`. Fields that a product lacks stay undefined: without
    // `pide` it is left out of past orders and is not marked as recurrent.
    return { nombre: nombre as Product, supplier, categoria, unidad, precio, merma, pide, hay, minimo }
  }),
)
