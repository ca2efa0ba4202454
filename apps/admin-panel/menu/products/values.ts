/** A product as its form holds it, and back. */
import { inField } from '../../../../domain/typed-number.ts'
import { formatPriceNum } from '../../../shared/currency.ts'
import { numberIn } from '../../../shared/kit/index.ts'
import type { Product } from '../../catalogue.ts'

export const blank = {
  nombre: '',
  descripcion: '',
  imagen_url: '',
  categoria_id: '',
  activo: true,
  destacado: false,
  solo_menus: false,
  precio_tipo: 'fijo',
  precio_base: '',
  precio_por_kg: '',
  unidad_peso: 'kg',
  estaciones_ids: [] as string[],
  alergenos: [] as string[],
  es_vegetariano: false,
  es_vegano: false,
  modificadores_ids: [] as string[],
  productos_relacionados: [] as string[],
  es_premio: false,
  puntos_coste: '500',
  dias_validez: '15',
  tipo_caducidad: 'relativa',
  fecha_fija_caducidad: '',
}

/** A product without a list of stations may still name its one station. */
export const stationsOf = ({
  estaciones_ids,
  estacion_id,
}: Pick<Product, 'estaciones_ids' | 'estacion_id'>) =>
  estaciones_ids.length || !estacion_id ? estaciones_ids : [estacion_id]

/** Of what is missing the form keeps its own value; 0 is not missing. */
export const asTyped = (product: Product) => ({
  ...product,
  estaciones_ids: stationsOf(product),
  precio_base: product.precio_tipo === 'peso' ? '' : price(product.precio_base),
  precio_por_kg: product.precio_por_kg === null ? '' : price(product.precio_por_kg),
  puntos_coste: product.puntos_coste?.toString(),
  dias_validez: product.dias_validez?.toString(),
})

/** "9.50", and a price with more decimals as it is. */
const price = (amount: number) => {
  const written = formatPriceNum(amount)
  return Number(written) === amount ? written : inField(amount)
}

export function asRow(values: typeof blank) {
  const byWeight = values.precio_tipo === 'peso'
  return {
    ...values,
    nombre: values.nombre.trim(),
    descripcion: values.descripcion.trim(),
    categoria_id: values.categoria_id || null,
    precio_base: byWeight ? 0 : numberIn(values.precio_base),
    precio_por_kg: byWeight ? numberIn(values.precio_por_kg) : null,
    unidad_peso: byWeight ? values.unidad_peso : null,
    estacion_id: values.estaciones_ids[0] ?? null,
    puntos_coste: numberIn(values.puntos_coste),
    dias_validez: numberIn(values.dias_validez),
    fecha_fija_caducidad: values.fecha_fija_caducidad || null,
  }
}

export type ProductRow = ReturnType<typeof asRow>
