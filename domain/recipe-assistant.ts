/** The kitchen's prompts for an AI model about recipes and prices, and how the answers are read. */
import { parseJsonIA } from './ai-answer.ts'
import { marginOf } from './costing.ts'
import type { Currency } from './countries.ts'
import { roundMoney } from './money.ts'

/** An example of each answer. The model sees it, and the stand-in answers with it. */
export const examples = {
  recipe: {
    raciones: 4,
    tiempo_prep: 40,
    ingredientes_sugeridos: [
      { nombre: 'Patata', cantidad: '1', unidad: 'kg' },
      { nombre: 'Huevo', cantidad: '8', unidad: 'ud' },
    ],
    pasos: ['Pelar la patata y cortarla en láminas.', 'Confitarla a fuego suave 20 minutos.'],
    notas: 'Mejor recién hecha.',
  },
  component: {
    categoria: 'salsa',
    rendimiento_cantidad: 500,
    rendimiento_unidad: 'ml',
    tiempo_prep_min: 15,
    pasos: '1. Picar todo muy fino.\n2. Mezclar en frío.',
    notas: 'En cámara, 3 días. Contiene huevo.',
  },
  price: {
    precio_sugerido: 12.5,
    razonamiento: 'En tu zona se paga entre 11 y 14, y encaja con el resto de la carta.',
  },
  review: [{ nombre: 'Entrecot', sugerencia: 'Sube el precio 2 € o sirve 300 g en vez de 350.' }],
}

/**
 * Ends each question that wants JSON, so the shape that the model sees is the one in `examples`.
 */
const asJson = (example: object) =>
  `Responde SOLO con un JSON válido, sin texto alrededor ni markdown, de esta forma:\n${JSON.stringify(example)}`

// ---------------------------------------------------------------- reading

type Answered = Record<string, unknown>

/**
 * Arrays and null are refused by name because `typeof` calls them objects too. The fields stay
 * unknown: the readers pass them through the helpers below before use.
 */
function objectIn(answer: string) {
  const found = parseJsonIA(answer)
  if (typeof found !== 'object' || found === null || Array.isArray(found))
    throw new Error('Formato de respuesta inválido')
  return found as Answered
}

/**
 * A missing list, or a text in its place, counts as no entries, so the rest of the answer can
 * still be used.
 */
const listIn = (value: unknown) => (Array.isArray(value) ? value : [])
/**
 * Null, booleans and objects become empty, so that no "null" or "[object Object]" ends up in a
 * field.
 */
const words = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
/** Empty where there is none, as in the field that it goes into. */
const amount = (value: unknown) => (Number(value) > 0 && Number(value) < 1e6 ? String(Number(value)) : '')
/**
 * Rounds before the check: 39.6 gives "40", while 0.4 becomes 0 and so an empty text. A missing
 * value becomes NaN and is empty as well.
 */
const whole = (value: unknown) => amount(Math.round(Number(value)))

// ---------------------------------------------------------------- a dish's recipe card

export const inServings = (servings: number) => (servings === 1 ? '1 ración' : `${servings} raciones`)

/** `servings`: of a dish whose ingredients are written down for so many already. */
export const recipeQuestion = (dish: string, servings?: number) =>
  `Eres un chef profesional. Escribe la receta completa del plato "${dish}"${servings ? ` para ${inServings(servings)}` : ''}.
Como mucho 10 pasos, el tiempo total en minutos y cantidades realistas.
${asJson({ ...examples.recipe, raciones: servings ?? examples.recipe.raciones })}`

/**
 * Only an answer that is no object throws. Missing fields come back empty, and `steps` and
 * `suggested` count what was left after the blanks were dropped.
 */
export function readRecipe(answer: string) {
  const { raciones, tiempo_prep, pasos, notas, ingredientes_sugeridos } = objectIn(answer)
  // Blank steps go before the numbering, which would have gaps otherwise.
  const steps = listIn(pasos)
    .map(words)
    .filter(step => step)
  // Joins what there is of amount, unit and name: "1 kg Patata", or just "Sal". Entries may be
  // null, hence the `?.`, and one that yields nothing is dropped.
  const suggested = listIn(ingredientes_sugeridos)
    .map((one: Answered | null) =>
      [one?.cantidad, one?.unidad, one?.nombre]
        .map(words)
        .filter(part => part)
        .join(' '),
    )
    .filter(line => line)
  const list = [
    '📋 Ingredientes sugeridos (añádelos desde el escandallo →):',
    ...suggested.map(line => `• ${line}`),
  ]
  // A number that the model put before a step is taken off first, or "1. Pelar" would become "1.
  // 1. Pelar". The final trim removes the blank line above the ingredients when there are no
  // notes.
  return {
    raciones: whole(raciones),
    tiempo: whole(tiempo_prep),
    pasos: steps.map((step, place) => `${place + 1}. ${step.replace(/^\d+[.)]\s*/, '')}`).join('\n'),
    notas: [words(notas), ...(suggested.length ? ['', ...list] : [])].join('\n').trim(),
    steps: steps.length,
    suggested: suggested.length,
  }
}

// ---------------------------------------------------------------- what is made in advance

/** `batch`: what it yields, such as "2 kg", where its ingredients are written down for that already. */
export const componentQuestion = (name: string, batch?: string) =>
  `Eres un chef profesional. Da la receta exacta de "${name}", una preparación que se hace por adelantado y se usa dentro de platos (salsa, marinada, fondo, masa)${batch ? `. La receta es para ${batch}` : ''}.
"categoria" es salsa, fondo, masa, marinada o guarnición; "rendimiento_unidad" es ml, g o porciones; "pasos" es un solo texto de pasos numerados, cada uno en su línea; "notas" dice cómo se conserva y qué alérgenos tiene.
${asJson(examples.component)}`

/** A field that the answer leaves out is empty. */
export function readComponent(answer: string) {
  // Comes before the parsing, so that an answer in mere prose gets a message of its own.
  if (!answer.includes('{')) throw new Error('Respuesta IA sin JSON')
  const read = objectIn(answer)
  // The steps may come as one text or as a list. A list is joined line by line and, unlike in
  // `readRecipe`, not numbered. The quantity keeps its decimals, as in 1.5, while the time is
  // rounded.
  return {
    categoria: words(read.categoria),
    cantidad: amount(read.rendimiento_cantidad),
    unidad: words(read.rendimiento_unidad),
    tiempo: whole(read.tiempo_prep_min),
    pasos: Array.isArray(read.pasos) ? read.pasos.map(words).join('\n') : words(read.pasos),
    notas: words(read.notas),
  }
}

// ---------------------------------------------------------------- a dish's price

interface Priced {
  nombre: string
  /**
   * At 0 or less the dish counts as one without a price and is left out of the comparison.
   */
  precio_base: number
}

interface PriceCase {
  restaurant: string
  place: string
  currency: Currency
  dish: Priced
  /** Of one serving, and so is the labour. */
  cost: number
  labour: number
  /**
   * What a minute of labour costs, in the same currency.
   */
  perMinute: number
  /**
   * For the whole recipe, not for one serving. 0 stands for unknown, and the model is asked to
   * estimate it.
   */
  minutes: number
  servings: number
  /** The rest of the menu, by name. */
  others: Priced[]
  /** Prices of competitors nearby, as the person knows them. */
  competitors: string
}

const written = (price: number, { symbol, decimals }: Currency) => price.toFixed(decimals) + symbol

export function priceQuestion(known: PriceCase) {
  const { dish, cost, labour, perMinute, minutes, servings, currency } = known
  const money = (price: number) => written(price, currency)
  // Filters before it cuts, so that dishes without a price don't use up the 15 places. The first
  // 15 in the order given are taken.
  const others = known.others
    .filter(({ precio_base }) => precio_base > 0)
    .slice(0, 15)
    .map(({ nombre, precio_base }) => `${nombre}: ${money(precio_base)}`)
    .join('; ')
  // The rate per minute has three decimals whatever the currency: 0.1354 shows as 0.135, where two
  // would make it 0.14. Competitors' prices of nothing but spaces count as not given.
  return `Eres un consultor experto en precios de restauración. Sugiere el precio de venta óptimo, con ${currency.taxName} incluido, con lo que sabes del mercado local.
Restaurante: "${known.restaurant}", en ${known.place}
Plato: "${dish.nombre}"
Coste de materias primas por ración, con merma: ${money(cost)}
Tiempo de preparación: ${minutes ? `${minutes} min total` : 'no especificado (estímalo)'}
Raciones por receta: ${servings}
Mano de obra por ración: ${money(labour)} (${perMinute.toFixed(3)}${currency.symbol}/min)
Coste total por ración: ${money(cost + labour)}
Precio actual: ${money(dish.precio_base)}
Otros platos de la carta, para que sea coherente: ${others || 'sin datos'}
Precios de la competencia: ${known.competitors.trim() || 'no proporcionada — usa tu conocimiento general de la zona'}
Objetivo: un margen bruto del 65-75 % sobre las materias primas, lo habitual en restauración, y un precio coherente con la carta y con el segmento del restaurante en su ciudad. "razonamiento" es una sola frase sobre la zona, la comparación con la competencia y la carta, y el porqué.
${asJson(examples.price)}`
}

/** The margins are reckoned here: a model reckons badly. */
export function readPrice(
  answer: string,
  { cost, labour, currency }: Pick<PriceCase, 'cost' | 'labour' | 'currency'>,
) {
  const { precio_sugerido, razonamiento } = objectIn(answer)
  // `Number` also takes a price written as text, such as "12.50". Rounding comes before the
  // margins, so they belong to exactly the price that is returned.
  const price = roundMoney(Number(precio_sugerido), currency.decimals)
  // Phrased as a negation so that NaN fails too: `price <= 0 || price >= 1e7` would let it
  // through. A null becomes 0 and is refused as well.
  if (!(price > 0 && price < 1e7)) throw new Error('Precio sugerido inválido')
  return {
    price,
    margin: marginOf(price, cost) ?? 0,
    marginAfterLabour: marginOf(price, cost + labour) ?? 0,
    reason: words(razonamiento),
  }
}

// ---------------------------------------------------------------- dishes that earn little

interface PoorDish extends Priced {
  cost: number
  /**
   * In per cent. It can't be null here, unlike in `isPoor`, because the question writes it out.
   */
  margin: number
}

/**
 * A dish without a cost or a margin is not called poor, since there is nothing to judge it by. The
 * limit itself is excluded: 49.9 is poor, 50 is not.
 */
export const isPoor = (cost: number, margin: number | null) => cost > 0 && margin !== null && margin < 50

/**
 * Only the first 25 dishes are asked about, so the caller's order decides which ones those are.
 */
export const reviewQuestion = (dishes: PoorDish[], currency: Currency) =>
  `Eres un consultor de restauración. Estos platos tienen un margen bajo. Da UNA sugerencia corta, de 15 palabras como mucho, para cada uno:
${dishes
  .slice(0, 25)
  .map(
    ({ nombre, precio_base, cost, margin }) =>
      `- ${nombre}: venta ${written(precio_base, currency)}, coste ${written(cost, currency)}, margen ${margin.toFixed(0)}%`,
  )
  .join('\n')}
${asJson(examples.review)}`

/**
 * Strict about the list and lenient about its entries: a null or incomplete one gives empty texts
 * and keeps its place.
 */
export function readReview(answer: string) {
  const read = parseJsonIA(answer)
  if (!Array.isArray(read)) throw new Error('Formato de respuesta inválido')
  return read.map((one: Answered | null) => ({
    nombre: words(one?.nombre),
    sugerencia: words(one?.sugerencia),
  }))
}

// ---------------------------------------------------------------- an ingredient's waste

export const wasteQuestion = (ingredient: string) =>
  `Eres un chef profesional. ¿Qué porcentaje se desperdicia normalmente de "${ingredient}", comprado en crudo, al limpiarlo y prepararlo (espinas, piel, cáscara, hojas)?
Salmón entero 30, lubina entera 45, gambas con cabeza 40, pollo entero 25, cebolla 10, patata 15, tomate 5, limón para zumo 65, aceite, harina y arroz 0.
Responde SOLO con un número entero de 0 a 80, sin explicación, sin "%" y sin más texto. Ejemplo: 30`

export function readWaste(answer: string) {
  // Takes the first run of digits, so "25-30" gives 25. Without a match the fallback leaves
  // `digits` undefined.
  const [digits] = answer.match(/\d+/) ?? []
  // `digits` is still a text here, and "0" is truthy as a text, so no waste at all is accepted.
  // The question asks for 80 at most, but anything up to 99 passes.
  if (!digits || Number(digits) > 99) throw new Error(`Respuesta IA inválida: ${answer}`)
  return Number(digits)
}
