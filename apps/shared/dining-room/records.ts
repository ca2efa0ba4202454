/** The restaurant's records, as far as the apps of the dining room read them. */
import type { Rows } from '../../../domain/rows.ts'
import type * as domain from '../../../domain/set-menus/index.ts'

export type Room = Pick<Rows['salones'], 'id' | 'nombre' | 'es_virtual'>

export type Table = Pick<
  Rows['mesas'],
  | 'id'
  | 'salon_id'
  | 'numero_mesa'
  | 'capacidad'
  | 'pos_x'
  | 'pos_y'
  | 'forma'
  | 'estado'
  | 'sesion_actual_id'
  | 'pax'
  | 'llamada_camarero'
  | 'cliente_id'
  | 'descuento_aplicado'
  | 'valor_descuento_actual'
  | 'pagado_en_partes'
  | 'ultima_sesion_id'
  | 'version'
>

export type Order = Pick<
  Rows['comandas'],
  | 'id'
  | 'mesa_id'
  | 'sesion_id'
  | 'tipo'
  | 'estado'
  | 'pagado'
  | 'total'
  | 'items'
  | 'datos_cliente'
  | 'urgente'
  | 'idempotency_key'
  | 'creado_el'
  | 'pagado_el'
  | 'por_servir'
  | 'en_espera'
  | 'ultimo_plato_el'
  | 'listo_el'
  | 'kds_archivada'
  | 'impresa'
  | 'version'
>

export type Category = Pick<
  Rows['categorias'],
  'id' | 'nombre' | 'parent_id' | 'color' | 'icono' | 'orden_impresion'
>

export type Product = Pick<
  Rows['productos'],
  | 'id'
  | 'nombre'
  | 'precio_base'
  | 'imagen_url'
  | 'categoria_id'
  | 'estacion_id'
  | 'estaciones_ids'
  | 'modificadores_ids'
  | 'activo'
  | 'solo_menus'
  | 'precio_tipo'
  | 'precio_por_kg'
  | 'unidad_peso'
>

/** A group of options; of type "radio" exactly one is chosen, of any other type any number. */
export type ModifierGroup = Pick<Rows['modificadores'], 'id' | 'nombre' | 'tipo' | 'opciones'>

export type Station = Pick<
  Rows['kds_stations'],
  'id' | 'nombre' | 'color' | 'icono' | 'categorias_asignadas' | 'impresora_ip' | 'impresora_epos'
>

/** A set menu with the hours at which it is offered. */
export interface SetMenu extends domain.SetMenu {
  franjas_horarias: domain.TimeBand[] | null
  menu_pases: MenuCourse[]
}

export interface MenuCourse extends domain.MenuCourse {
  menu_items: (domain.MenuDish & { posicion: number })[]
}
