/** The lines of an order (`comandas.items`), its customer bag (`datos_cliente`), and the states they go through. */

/**
 * Where a line stands. A line without a state is in the kitchen. "entregado" was done before more was ordered to be taken along: no
 * step brings it back. "listo" is only read.
 */
export type LineState =
  'en_espera' | 'en_cocina' | 'en_pase' | 'servido' | 'cancelado' | 'listo' | 'entregado'

/** The last word of the kitchen's paper on a dish, and for which table. */
export interface Told {
  dice: 'en_espera' | 'en_cocina' | 'cancelado'
  /** None for what is taken along. */
  mesa?: string
  /** Its notes or those of its order have changed since. */
  otras_notas?: boolean
  /** The only printers where it came out ("cocina", ids of stations), as another one had no paper: that one said `antes`. */
  solo_en?: string[]
  antes?: Told
}

/** An option chosen for a dish; the diners' app names it `nombre`, the staff's apps `opcion`. */
export interface ChosenOption {
  /** The modifier group's id (its name on takeaway lines). */
  grupo?: string
  opcion?: string
  nombre?: string
  precio?: number
}

/** An option of a product as its order line keeps it: by the id of its group, and with the price it had. */
export interface KeptOption {
  grupo: string
  nombre: string
  precio: number
}

/** An option that a modifier group offers (`modificadores.opciones`). */
export interface ModifierOption {
  nombre: string
  precio?: number
}

/** The benefit of the loyalty club for which a line stands. */
interface ClubBenefit {
  type: 'cashback' | 'prize' | 'free_menu'
  /** By it the member has it back when the line leaves its bill unpaid. */
  clave?: string
  client_id?: string
  amount?: number
  product_id?: string
  cost?: number
  card_id?: string
  menu_id?: string
  nombre?: string
  precio?: number
}

/** One line of an order. Keys that a line does not need are absent; keys unknown here are kept as they are. */
export interface OrderLine {
  /** On set-menu lines only; holds the id of the dish's `menu_items` row, by which the kitchen routes it. */
  id?: string
  producto_id?: string | null
  product_id?: string | null
  nombre: string
  /** Units; 1 when missing, always 1 on set-menu dishes. */
  cantidad?: number
  precio_unitario?: number
  precio?: number
  precio_base?: number
  /** "MENU" on set-menu dishes, null on a special dish. */
  categoria_id?: string | null
  estacion_id?: string | null
  estaciones_ids?: string[] | null

  /** The course: 1 to 3 dishes, 4 drinks, 5 desserts; in a set menu, the course's own order. */
  pase?: number
  pase_orden?: number
  course?: number
  pase_id?: string | null
  pase_nombre?: string
  estado_item?: LineState

  notas?: string
  nota?: string
  /** The options chosen; an old line may hold their plain names. */
  modifiers?: (ChosenOption | string)[]
  modificaciones?: (ChosenOption | string)[]
  _modifiers_flat?: ChosenOption[]
  /**
   * Of a product that is offered with options: those that its note names, for whoever has to tell them from other words. Lines of
   * older orders do not say it.
   */
  opciones?: KeptOption[]
  /** ISO time at which the line was made on the device. */
  creado_el?: string
  imagen_url?: string | null
  iva_pct?: number
  iva_porcentaje?: number

  /** The line is a dish of a set menu. */
  es_menu?: boolean
  menu_id?: string | null
  menu_nombre?: string
  menu_pase_id?: string | null
  nombre_pase?: string
  /** One for each menu of a batch. */
  parent_menu_id?: string
  /**
   * The price of the whole menu. The database has one dish of each menu carry it, and works out `precio_unitario`; older lines
   * say nothing of it and have their price written.
   */
  precio_menu?: number
  /** Surcharge of the chosen dish. */
  suplemento?: number
  /** On the dishes of a course taken twice: what the second one costs more. */
  recargo?: number
  _menu_half?: boolean
  /** The dish carries the menu's price. */
  _menu_base_charged?: boolean
  /** On the first line of a batch: how many menus. */
  _menu_batch?: number

  /** A set menu as one line that carries its dishes, from the diners' app and takeaway orders. */
  isMenuHeader?: boolean
  subItems?: OrderLine[]
  sub_items?: OrderLine[]
  _menuId?: string
  isHalfMenu?: boolean
  /** The menu was free with a full stamp card; `_original_price` is what it would have cost. */
  _loyalty_free?: boolean
  _original_price?: number

  /** The dish was added to an order that had been sent, as the first (1), second … one: the kitchen hears of it on its own. */
  anadido?: number
  /** As far as it is on paper in the kitchen. */
  papel?: Told
  /** The same, as a ticket on its way to the printers tells it. */
  en_impresora?: Told
  /** Where the dish was when the till called its order ready: a long press there brings it back. */
  antes_de_listo?: LineState
  /** A dish typed by the waiter. */
  es_especial?: boolean
  /** "Sale Ya": the dish goes first in the kitchen; the time of the last change of the mark. */
  urgente?: boolean
  urgente_marcado_el?: string
  /** The line was paid on its own. */
  pagado_el?: string | null
  metodo_pago_item?: string | null
  /** So older orders mark the last line that was deleted. */
  _cancelled?: boolean

  /** A tip for an order that is taken along: it bears no tax. */
  es_propina?: boolean
  /** A discount, with a negative price. */
  es_descuento?: boolean
  es_regalo?: boolean
  es_club_discount?: boolean
  club_meta?: ClubBenefit
  /** In the diners' cart: cashback, and a product that is a prize. */
  is_cashback?: boolean
  _prize?: boolean
  /** A product taken for points in an online order. */
  es_canje?: boolean
  puntos_canjeados?: number

  comensal_id?: string | null
  comensal_nombre?: string | null
  es_postre_menu?: boolean
}

/** Everything that an order carries about its guests, payment and delivery. Writers merge their keys into the stored bag. */
export interface CustomerBag {
  /** Diners at the table. */
  comensales?: number
  /** The sender: the waiter's name, or "Caja". */
  creado_por?: string
  /** The employee who entered the order. */
  camarero?: string
  comensal_id?: string | null
  notas_pedido?: string | null

  metodo_pago?: string | null
  payment_method?: string | null
  pagado_el?: string | null
  pagado_en?: string | null
  cobrado_por_terminal?: string | null
  cobrado_por_device?: string | null
  numero_ticket?: string | null
  ticket_fiscal_id?: string | null
  pago_id?: string | null
  split_info?: unknown
  num_partes?: number
  pagos_parciales?: { metodo: string; monto: number }[]
  descuento_pct?: number
  propina?: number
  /** The discount given when an order to take along was charged. */
  descuento_cobro?: number
  /** The most of an order that this discount takes: of one that is cheaper by now it is less. */
  descuento_cobro_parte?: number
  /** The unpaid rest of an order changed after payment. */
  por_cobrar?: number
  /** The last till was closed while that was missing: it keeps no other one open. */
  sin_cobrar_al_cerrar?: true

  /** The order was merged into another one at payment and is no sale of its own. */
  consolidada_en_master?: string | null
  consolidada_motivo?: string | null
  consolidada_fecha?: string | null
  cancelada_fecha?: string | null
  cancelada_motivo?: string | null

  nombre?: string | null
  telefono?: string | null
  email?: string | null
  codigo_pedido?: string | null
  client_id?: string | null
  cliente_id?: string | null
  club_member_id?: string | null
  /** The delivery channel's id, or "web" for an online order. */
  canal_reparto?: string | null
  canal_nombre?: string | null
  tipo_cobro?: 'directo' | 'plataforma' | null
  comision_pct?: number
  comision_importe?: number
  neto_restaurante?: number
  /** "HH:MM" or "YYYY-MM-DDTHH:MM". */
  hora_recogida?: string | null
  franja_horaria?: 'asap' | 'programada'
  hora_programada?: string | null
  fecha_programada?: string | null
  /** ISO time at which a scheduled online order reaches the kitchen. */
  display_at?: string | null
  tiempo_preparacion_min?: number
  puntos_consumidos?: number
  cashback_consumido?: number

  direccion?: string | null
  cp?: string | null
  piso?: string | null
  direccion_lat?: number | null
  direccion_lng?: number | null
  direccion_formato?: string | null
  direccion_km?: number | null
  zona_reparto?: string | null
  coste_envio?: number
  notas_reparto?: string | null
  /** How the customer pays the rider. */
  metodo_pago_cliente?: string | null
  cambio_de?: number | null
  cambio?: number | null
  /** Refunds of the order's last change or cancelling. */
  devuelto?: { metodo: string; importe: number }[]
  efectivo_recibido_el?: string | null

  repartidor_nombre?: string | null
  /** The customer has given so much to the rider, and the order was changed since: it got another dish, or costs less. */
  cobrado_en_puerta?: number
  /** The rider who has that, when another one has taken the order over. */
  cobrado_por?: string | null
  /** The employee who took it, as signed in on the phone. */
  repartidor_id?: string | null
  hora_aceptacion?: string | null
  estado_reparto?: 'asignado' | 'en_camino' | null
  recogido_el?: string | null
  entregado_el?: string | null
  cobrado_por_rider?: boolean
}
