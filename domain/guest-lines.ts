/** Orders by guests themselves: they name a product and its options, and the menu says what it is called and costs. */
import { groupBy } from './group-by.ts'
import { sumMoney } from './money.ts'
import { asAsked, isOneOf, keptOption, withFirstOptions } from './options.ts'
import type { KeptOption, OrderLine } from './orders/order-line.ts'
import type { Rows } from './rows.ts'

export interface GuestChoice {
  producto_id: string
  /** By the id of their group and their own name. Where one has to be chosen and none is, it is the first. */
  opciones: { grupo: string; nombre: string }[]
  nota: string
  cantidad: number
}

type Product = Pick<
  Rows['productos'],
  | 'id'
  | 'nombre'
  | 'activo'
  | 'solo_menus'
  | 'precio_base'
  | 'precio_tipo'
  | 'categoria_id'
  | 'estacion_id'
  | 'estaciones_ids'
  | 'modificadores_ids'
>
type Group = Pick<Rows['modificadores'], 'id' | 'tipo' | 'opciones'>

/** The line as the guest sees it and as the kitchen and the bill get it, or why there is none. */
type GuestLine = { refusal: string } | { refusal: null; shown: OrderLine; ordered: OrderLine }

export function guestLine(
  { opciones, nota, cantidad }: GuestChoice,
  product: Product | undefined,
  groups: Group[],
  decimals = 2,
): GuestLine {
  if (!product || product.solo_menus) return { refusal: 'Ese plato ya no está en la carta.' }
  const { nombre, categoria_id } = product
  if (!product.activo) return { refusal: `«${nombre}» se ha agotado.` }
  if (product.precio_tipo === 'peso') return { refusal: `«${nombre}» se vende al peso: pídelo al camarero.` }

  const own = new Set(product.modificadores_ids)
  const offered = asAsked(groups.filter(({ id }) => own.has(id)))
  const options = pricedOptions(offered, withFirstOptions(offered, opciones))
  const gone = opciones.find(
    one => !options.some(({ grupo, nombre }) => grupo === one.grupo && nombre === one.nombre),
  )
  if (gone) return { refusal: `«${gone.nombre}» ya no se ofrece con «${nombre}». Elige otra vez.` }
  const byGroup = groupBy(options, ({ grupo }) => grupo)
  if (offered.some(group => isOneOf(group) && (byGroup.get(group.id)?.length ?? 0) > 1))
    return { refusal: `Elige solo una opción de cada grupo para «${nombre}».` }

  const precio_unitario = priceWith(options, product, decimals)
  return {
    refusal: null,
    shown: {
      id: product.id,
      producto_id: product.id,
      nombre,
      precio_base: product.precio_base,
      precio_unitario,
      categoria_id,
      modificaciones: options,
      nota,
    },
    ordered: {
      producto_id: product.id,
      nombre,
      cantidad,
      precio_unitario,
      categoria_id,
      estacion_id: product.estacion_id,
      estaciones_ids: product.estaciones_ids,
      pase: 1,
      estado_item: 'en_cocina',
      notas: [nota, ...options.map(option => option.nombre)].filter(Boolean).join(' | '),
      ...(offered.length && { opciones: options }),
    },
  }
}

/** The chosen options as the menu has them now; without those that it has no more. */
export const pricedOptions = (
  groups: Pick<Group, 'id' | 'opciones'>[],
  chosen: GuestChoice['opciones'],
): KeptOption[] => {
  const wanted = groupBy(chosen, ({ grupo }) => grupo)
  return groups.flatMap(({ id, opciones }) => {
    const names = new Set(wanted.get(id)?.map(({ nombre }) => nombre))
    // where two have one name, it is the first
    return opciones.filter(({ nombre }) => names.delete(nombre)).map(option => keptOption(id, option))
  })
}

/** The price of one unit of a product with its options. */
export const priceWith = (
  options: { precio: number }[],
  { precio_base }: Pick<Product, 'precio_base'>,
  decimals: number,
) => sumMoney([precio_base, ...options.map(({ precio }) => precio)], decimals)

/** Whether a line of the cart is this very choice: it then takes more units. */
export const isSameChoice = (
  line: OrderLine,
  { producto_id, opciones, nota }: Omit<GuestChoice, 'cantidad'>,
) =>
  line.producto_id === producto_id &&
  (line.nota ?? '') === nota.trim() &&
  optionsIn(line.modificaciones ?? []) === optionsIn(opciones)

const optionsIn = (options: (OrderLine['modificaciones'] & {})[number][]) =>
  JSON.stringify(
    options.map(option => (typeof option === 'string' ? option : `${option.grupo} ${option.nombre}`)).sort(),
  )
