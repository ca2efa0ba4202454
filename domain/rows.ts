/** The rows and functions of the database. Written by `npm run types`; change `backend/schema` instead. */
import type { ClosedDay } from './closed-days.ts'
import type { Member, Purchase } from './club.ts'
import type { Stage } from './deals.ts'
import type { ClubRules, DessertMenu, Farewell, Moved, TableNow } from './diners.ts'
import type { Invoiced, Issuer, Uninvoiced } from './invoices/issuer.ts'
import type { CustomerBag, ModifierOption, OrderLine } from './orders/order-line.ts'
import type { TableBill } from './orders/table-bill.ts'
import type { StoredQuarter } from './quarter-books/books.ts'
import type { Sale, SalesPage } from './sales/history.ts'
import type { BlockedSlot, ServicePauses } from './service-pauses.ts'
import type { GoldenRule, ProductChoice, TimeBand } from './set-menus/menu.ts'
import type {
  AlertSettings,
  BusinessData,
  FiscalSettings,
  KitchenSettings,
  PrinterSettings,
  ServiceSettings,
} from './settings.ts'
import type { SupportChat } from './support-chat.ts'
import type { TillSummary } from './till.ts'
import type { WeekHours } from './week-hours.ts'

/** A row as it is read. */
export interface Rows {
  /**
   * This table has no id of its own: local_id is the one column that NewRows makes a page give,
   * and Changes then lets pages alter any of these columns.
   */
  ai_config: {
    local_id: string
    name: string
    system_prompt: string | null
    extra_knowledge: string | null
    tone: string
    creativity: number
    /**
     * The list itself is never null by its type, so no choice is an empty list and a reader may
     * loop over it without a check.
     */
    priority_ids: string[]
    openrouter_model: string
    openrouter_api_key: string | null
    gemini_api_key: string | null
    updated_at: string
  }
  /**
   * Pages may add an opening but change none, since Changes holds Record<string, never> for this
   * table. Closing has its own function, rpc_cerrar_caja, which takes the opening's id as
   * p_apertura_id and answers with a cierre_caja row.
   */
  apertura_caja: {
    id: string
    local_id: string
    activa: boolean
    terminal_id: string
    device_id: string | null
    es_principal: boolean
    cajero_nombre: string | null
    fondo_caja: number
    /**
     * Unknown, as the shape inside the column is not described by a type. A reader has to narrow
     * it before touching a field, here and in the other columns typed like this.
     */
    conteo_apertura: unknown
    abierto_el: string
    cerrado_el: string | null
  }
  /**
   * Not to be mixed up with apertura_caja: pagos has a nullable column for each of them,
   * caja_sesion_id and apertura_id. Pages can neither add nor change these rows.
   */
  caja_sesiones: {
    id: string
    local_id: string
    estado: string
    created_at: string
  }
  /**
   * Pages can't add a campaign. What was sent, opened or failed is not counted in this row;
   * cifras_campanas answers those figures for each campana_id.
   */
  campanas: {
    id: string
    local_id: string
    nombre: string
    tipo: string
    estado: string
    email_asunto: string
    email_html: string
    trigger_tipo: string | null
    trigger_dias: number
    cooldown_dias: number
    audiencia_segmentos: string[]
    /**
     * The switch promises nothing about the columns below it: discount_type, discount_value and
     * discount_days may be null whatever it says, so code that reads them needs its own check. The
     * same holds for reward_enabled and its columns.
     */
    discount_enabled: boolean
    discount_type: string | null
    discount_value: number | null
    discount_days: number | null
    reward_enabled: boolean
    reward_producto_id: string | null
    reward_producto_nombre: string | null
    reward_days: number | null
    creado_el: string
    actualizado_el: string | null
    buscar_el: string
  }
  /**
   * Pages may give and change every column here, even the id. frecuencia_pago and dia_cobro may be
   * null beside a tipo_cobro that may not, so the kind of charge does not prove that a day is set.
   */
  canales_reparto: {
    id: string
    local_id: string
    nombre: string
    color: string
    comision_pct: number
    /**
     * Null and an empty list are both possible here, unlike most lists in these rows, so test for
     * null before looping.
     */
    campos_requeridos: string[] | null
    tipo_cobro: string
    frecuencia_pago: string | null
    dia_cobro: number | null
    activo: boolean
    created_at: string
  }
  /**
   * Both NewRows and Changes are closed for the shared cart. It is altered through functions such
   * as rpc_cantidad_en_carrito and rpc_anotar_en_carrito, which take the device's id beside p_id.
   */
  carrito_compartido: {
    id: string
    local_id: string
    mesa_id: string
    sesion_id: string
    comensal_id: string
    cantidad: number
    item_data: unknown
    created_at: string
    lineas: unknown
  }
  /**
   * GuestRows repeats these columns one for one, so guests may read the full row. The two lists
   * are written out separately: a column added to one does not appear in the other by itself.
   */
  categorias: {
    id: string
    local_id: string
    nombre: string
    /**
     * Null is allowed, so a walk from a category up to its parents has to stop at null.
     */
    parent_id: string | null
    orden: number
    /**
     * A second order, apart from orden: sorting by one says nothing about the other, and moving a
     * category in one list leaves its place in the other as it was.
     */
    orden_impresion: number
    color: string | null
    icono: string | null
    prioridad: boolean
    traducciones: unknown
  }
  /**
   * Closed to NewRows and Changes: a closing comes back from rpc_cerrar_caja, and cierres_caja
   * lists them with currency details added to each. The totals may be null, so a sum has to decide
   * what null counts as.
   */
  cierre_caja: {
    id: string
    local_id: string
    apertura_id: string | null
    cajero_nombre: string | null
    terminal_id: string | null
    fecha: string
    cerrado_el: string
    cerrado_automaticamente: boolean
    total_ventas: number | null
    total_efectivo: number | null
    total_tarjeta: number | null
    total_bizum: number | null
    total_mesa: number | null
    total_takeaway: number | null
    total_domicilio: number | null
    fondo_apertura: number | null
    conteo_caja: unknown
    efectivo_contado: number | null
    /**
     * Null is not 0. A plain truth test would take a difference of nothing for one that is not
     * known, so compare with null.
     */
    diferencia: number | null
    total_retiradas: number | null
    retiradas: unknown
    notas: string | null
    telefono_jefe: string | null
    base_imponible_total: number | null
    cuota_iva_total: number | null
    iva_desglose: unknown
    num_comandas: number | null
    por_metodo: unknown
    tarjetas_regalo: unknown
    propinas: unknown
  }
  /**
   * puntos, saldo_cashback and the figures on visits and spending are in neither NewRows nor
   * Changes, so a page can't set them directly. sumar_saldo_cliente takes points and cashback and
   * answers with the whole row.
   */
  clientes: {
    id: string
    local_id: string
    /**
     * Pages can't send this one, as NewRows and Changes leave it out for clients. For productos,
     * menus and modificadores they can.
     */
    version: number
    nombre: string | null
    email: string | null
    telefono: string | null
    direccion: string | null
    /**
     * Latitude and longitude are nullable one by one, and a position needs both. 0 is a valid
     * coordinate, so compare with null instead of testing for truth.
     */
    direccion_lat: number | null
    direccion_lng: number | null
    direccion_normalizada: string | null
    direccion_lugar: string | null
    is_vip: boolean
    tags: string[]
    /**
     * No page may write this column directly; claim_cliente_row and rpc_entrar_club take it as
     * p_acepta_marketing, which can be true, false, null or left out.
     */
    acepta_marketing: boolean
    baja_el: string | null
    auth_user_id: string | null
    creado_el: string
    puntos: number
    saldo_cashback: number
    visitas: number
    total_gastado: number
    ultima_visita: string | null
    ultima_delivery: string | null
    ultima_takeaway: string | null
    no_show_count: number
  }
  /**
   * Pages can only read these. pago_id may be null, so a charge on the card reader can exist
   * without a payment tied to it, and cobro has to be narrowed before use.
   */
  cobros_datafono: {
    id: string
    local_id: string
    mesa_id: string | null
    importe: number
    cobro: unknown
    referencia: string
    estado: string
    motivo: string | null
    autorizacion: string | null
    transaccion: string | null
    pago_id: string | null
    creado_el: string
  }
  /**
   * Pages may add an order with a part of these columns and can then change nothing directly.
   * Later steps go through functions that answer with this row, such as rpc_pasar_pedido,
   * rpc_cobrar_pedido and rpc_cancelar_pedido.
   */
  comandas: {
    id: string
    local_id: string
    mesa_id: string | null
    sesion_id: string | null
    tipo: string
    estado: string
    pagado: boolean
    total: number
    /**
     * pagos and facturas_clientes hold their lines in the same OrderLine type, so a change to it
     * reaches those rows too. tickets_fiscales keeps its items as unknown.
     */
    items: OrderLine[]
    datos_cliente: CustomerBag
    cliente_id: string | null
    urgente: boolean
    modo_prueba: boolean
    notas_pedido: string | null
    nombre_cliente: string | null
    creado_el: string
    /**
     * A key by which a repeat of the same request can be recognised. A page may give one when it
     * adds the order; null leaves the row without that help.
     */
    idempotency_key: string | null
    ultimo_pase_marchado: number | null
    ultimo_pase_marchado_el: string | null
    kds_archivada: boolean
    /**
     * This has three values. Writing !por_servir would put null and false together, so compare
     * with the value that is meant.
     */
    por_servir: boolean | null
    entregado_el: string | null
    impresa: boolean
    impresa_el: string | null
    impresa_por_device: string | null
    device_imprimiendo: string | null
    /**
     * Moments are strings in these rows, as in the other tables, so this has to be parsed before
     * it can be compared with the clock. It is nullable on its own, apart from device_imprimiendo.
     */
    lock_expires_at: string | null
    intentos_impresion: number
    ultimo_error_impresion: string | null
    pagado_el: string | null
    metodo_pago: string | null
    /**
     * A string here and in pagos, but a number in tickets_fiscales. Convert one of them before
     * comparing, since '12' === 12 is false.
     */
    numero_ticket: string | null
    cobrado_por_terminal: string | null
    cobrado_por_device: string | null
    version: number
    impresion_dudosa: boolean
    impresa_en: string[]
    en_cocina_el: string | null
    listo_el: string | null
    sin_papel_desde: string | null
    ultimo_plato_el: string | null
    en_espera: boolean | null
  }
  /**
   * Pages can neither add nor change a diner directly. rpc_unirse_mesa takes the name and the
   * device's id, and rpc_marcar_listo takes the device's id with the new p_listo.
   */
  comensales: {
    id: string
    local_id: string
    sesion_id: string
    nombre: string
    es_anfitrion: boolean
    device_id: string | null
    tipo_pedido: string | null
    color_asignado: string | null
    cliente_id: string | null
    listo: boolean
    ultima_conexion: string | null
  }
  /**
   * Apart from the two ids every column may be null, so a contract can be there before it is
   * signed. comercial_sign_contrato takes the signer's details and answers with this same type.
   */
  comercial_contratos: {
    id: string
    comercial_id: string
    contenido_html: string | null
    hash_documento: string | null
    firmado_el: string | null
    nombre_completo: string | null
    nif_dni: string | null
    direccion: string | null
    telefono: string | null
    iban: string | null
    firma_imagen_base64: string | null
    firma_ip: string | null
    firma_user_agent: string | null
  }
  /**
   * superadmin_generate_liquidacion answers the same figures under names that begin with out_, and
   * comercial_get_liquidaciones calls two of them total_bonus and total_recurrente. A column
   * renamed here has to be followed through those names too.
   */
  comercial_liquidaciones: {
    id: string
    comercial_id: string
    mes: string
    nivel: string
    ventas_mes: number
    bonus: number
    bonus_anual: number
    recurrente: number
    setups: number
    premio: number
    total: number
    estado: string
    pagado_el: string | null
  }
  /**
   * fecha_asignado is always there, while the dates of completion and approval may be null. Three
   * functions take a setup further: comercial_mark_setup_completed, superadmin_approve_setup and
   * superadmin_reject_setup, the last with an optional reason.
   */
  comercial_setups: {
    id: string
    comercial_id: string
    local_id: string
    estado: string
    fecha_asignado: string
    fecha_completado: string | null
    fecha_aprobado: string | null
    precio_cobrado: number
    pago_comercial: number
    notas: string | null
    motivo_rechazo: string | null
  }
  comercial_ventas: {
    id: string
    local_id: string
    comercial_id: string
    plan_vendido: string
    periodo: string
    precio_mensual: number
    bonus_euros: number
    bonus_anual: number
    anual_desde: string | null
    /**
     * Apart from es_renovacion: the type allows both flags or neither, so one can't be derived
     * from the other.
     */
    es_captacion: boolean
    fecha_venta: string
    es_renovacion: boolean
  }
  /**
   * activo and fecha_baja are two columns that the type does not tie together.
   * superadmin_update_comercial takes p_activo, while superadmin_dar_baja_comercial takes nothing
   * but the id.
   */
  comerciales: {
    id: string
    nombre: string
    email: string
    telefono: string | null
    activo: boolean
    fecha_baja: string | null
    objetivo_anual_ventas: number
    objetivo_anual_premio: number
    creado_el: string
  }
  /**
   * No id here either: local_id is the one column that a page must give. Pages may write all of
   * the columns, both when adding and when changing.
   */
  config_marketing: {
    local_id: string
    puntos_por_euro: number | null
    porcentaje_cashback: number | null
    permitir_acumulacion: boolean
    puntos_meta: number | null
    dias_inactividad: number | null
    premio_inactividad: string | null
    devolver_puntos_al_caducar: boolean
  }
  /**
   * Each threshold may be null, and JavaScript compares null as 0: 3 >= null is true, so an unset
   * minimum would let everybody in. Check for null first.
   */
  config_segmentos: {
    local_id: string
    vip_top_pct: number | null
    vip_min_puntos: number | null
    frecuente_min_visitas: number | null
    frecuente_min_puntos: number | null
    ocasional_max_dias: number | null
    inactivo_min_dias: number | null
  }
  crm_deal_eventos: {
    id: string
    deal_id: string
    tipo: string
    titulo: string
    detalle: string | null
    payload: unknown
    ocurrido_el: string
  }
  /**
   * A deal knows its stage and not its pipeline. To find the pipeline, go from stage_id to the row
   * in crm_stages and read pipeline_id there.
   */
  crm_deals: {
    id: string
    stage_id: string
    nombre_cuenta: string
    valor_mrr: number
    plan_objetivo: string | null
    contacto_nombre: string | null
    contacto_email: string | null
    contacto_telefono: string | null
    origen: string | null
    notas: string | null
    fecha_cierre_estimada: string | null
    creado_el: string
    en_etapa_desde: string
  }
  crm_pipelines: {
    id: string
    nombre: string
    orden: number
  }
  /**
   * Two flags mark how a stage ends. With both false a deal is neither won nor lost, and nothing
   * in the type rules out both being true.
   */
  crm_stages: {
    id: string
    pipeline_id: string
    nombre: string
    orden: number
    color: string
    probabilidad: number
    es_ganado: boolean
    es_perdido: boolean
  }
  demo_leads: {
    id: string
    creado_el: string
    nombre: string
    email: string
    telefono: string | null
    restaurante: string | null
    localidad: string | null
  }
  /**
   * Pages may add and change employees, but Changes has neither id nor local_id, so through it an
   * employee stays with the restaurant given at the start.
   */
  employees: {
    id: string
    local_id: string
    nombre: string
    rol: string
    estado: string
    telefono: string | null
    /**
     * Kept as text, which preserves leading zeros: turned into a number, 0042 would become 42 and
     * no longer match.
     */
    pin: string | null
    turno: string | null
    notas: string | null
    foto_url: string | null
    created_at: string
    vehiculo: string | null
    matricula: string | null
    zona_reparto: string | null
    estado_rider: string | null
  }
  /**
   * Pages only read these rows. cliente_id may be null, so a sent message can't always be led back
   * to a client, and enviado_el and abierto_el may be null as well.
   */
  envios_campana: {
    id: string
    campana_id: string
    cliente_id: string | null
    lanzamiento: string
    estado: string
    creado_el: string
    desde: string
    intentos: number
    codigos: string[]
    enviado_el: string | null
    abierto_el: string | null
  }
  /**
   * A line can point to an ingredient or to a recipe, and both columns are nullable. The type does
   * not say that exactly one is given, so a reader has to handle either and neither.
   */
  escandallos: {
    id: string
    local_id: string
    producto_id: string
    ingrediente_id: string | null
    receta_id: string | null
    cantidad_necesaria: number
  }
  /**
   * candidatos_sugeridos is unknown and must be narrowed before it is shown.
   * resolver_match_pendiente settles an entry by its id; its p_producto_id must be written but may
   * be null.
   */
  factura_linea_matches_pendientes: {
    id: string
    local_id: string
    factura_linea_id: string
    estado: string
    candidatos_sugeridos: unknown
    creado_el: string
  }
  /**
   * Quantity, price and total may each be null. JavaScript makes null * 3 into 0, so a price that
   * was not read would look like a free product unless null is caught first.
   */
  factura_lineas: {
    id: string
    local_id: string
    factura_id: string
    posicion: number
    producto_nombre: string
    cantidad: number | null
    unidad: string | null
    precio_unitario: number | null
    total_linea: number | null
    iva_porcentaje: number | null
    creado_el: string
  }
  /**
   * crear_factura_cliente takes the order and the client's details and answers with this row;
   * pages can't add or change one directly. rectifica_id is nullable and stands beside the
   * invoice's own id.
   */
  facturas_clientes: {
    id: string
    local_id: string
    numero_factura: string
    serie: string
    ejercicio: number
    numero: number
    creado_el: string
    fecha: string
    venta_id: string
    numero_ticket: string | null
    rectifica_id: string | null
    cliente_nif: string
    cliente_nombre: string
    cliente_direccion: string
    cliente_email: string
    items: OrderLine[]
    total_bruto: number
    iva_pct: number
    iva_importe: number
    total_con_iva: number
    /**
     * The issuer is held in the invoice itself, so showing an invoice does not need the business
     * details of the locales row.
     */
    emisor: Issuer
  }
  /**
   * The amounts come in pairs by the number in their names: base_10 goes with iva_10. Those six
   * are never null, whereas base_imponible, iva_total and total may be.
   */
  facturas_gastos: {
    id: string
    local_id: string
    tipo: string
    fecha_factura: string | null
    proveedor: string | null
    nif: string | null
    numero_factura: string | null
    base_4: number
    base_10: number
    base_21: number
    iva_4: number
    iva_10: number
    iva_21: number
    base_imponible: number | null
    iva_total: number | null
    total: number | null
    archivo_url: string | null
    estado: string
    categoria_id: string | null
    deducible: boolean
    gasto_recurrente_id: string | null
  }
  gastos_categorias: {
    id: string
    local_id: string
    nombre: string
    orden: number
    usar_en_escandallos: boolean
  }
  /**
   * proximo_el is in neither NewRows nor Changes, so pages can't set it, though they may give
   * ultimo_generado_en. rpc_generar_gasto takes the id of such a row and answers with a
   * facturas_gastos row.
   */
  gastos_recurrentes: {
    id: string
    local_id: string
    nombre: string
    proveedor_nombre: string | null
    proveedor_nif: string | null
    categoria_id: string | null
    frecuencia: string
    dia_del_mes: number | null
    iva_pct: number
    importe_base: number
    activo: boolean
    activo_desde: string
    creado_el: string
    ultimo_generado_en: string | null
    proximo_el: string | null
  }
  /**
   * Three units stand side by side and each may be null, while factor_conversion is always a
   * number. Look at how the factor is used before multiplying or dividing by it, since the type
   * doesn't give its direction.
   */
  ingredientes: {
    id: string
    local_id: string
    nombre: string
    categoria: string | null
    coste_unidad: number
    precio_referencia: number
    unidad_medida: string | null
    unidad_compra: string | null
    unidad_receta: string | null
    factor_conversion: number
    merma_pct: number | null
    producto_catalogo_id: string | null
    proveedor_id: string | null
    es_recurrente: boolean
    cantidad_habitual: number | null
    /**
     * A stock of 0 and a stock of null are different things, and only the comparison with null
     * tells them apart.
     */
    stock_actual: number | null
    stock_minimo: number | null
  }
  /**
   * impresora_activa may be true while impresora_ip is null, as far as the type goes, so code that
   * prints has to look at both.
   */
  kds_stations: {
    id: string
    local_id: string
    nombre: string
    icono: string
    color: string
    orden: number
    modo_flujo: string
    categorias_asignadas: string[]
    impresora_activa: boolean
    impresora_ip: string | null
    impresora_epos: boolean
    imprimir_ticket_plato: boolean
  }
  /**
   * Pages can't add a settlement: rpc_generar_liquidaciones takes a restaurant and answers with a
   * result for each channel. canal_id is nullable, so a settlement may have lost or never had its
   * channel.
   */
  liquidaciones_plataforma: {
    id: string
    local_id: string
    canal_id: string | null
    periodo_desde: string
    periodo_hasta: string
    num_pedidos: number
    total_bruto: number
    comision: number
    total_neto: number
    estado: string
    cobrada_el: string | null
    created_at: string
  }
  /**
   * Pages can't add a restaurant, and of its columns they may change those in Changes. The owner,
   * the plan and the suspension are not among them. restaurant-services.ts works on six of these
   * columns, taken with Pick.
   */
  locales: {
    id: string
    nombre: string
    version: number
    creado_el: string
    zona_horaria: string
    owner_email: string | null
    auth_user_id: string | null
    eliminado_el: string | null
    /**
     * Out of reach for Changes; superadmin_update_local takes it as p_suspendido.
     */
    suspendido: boolean
    es_demo: boolean
    plan_suscripcion: string | null
    subscription_status: string | null
    logo_url: string | null
    color_primario: string | null
    telefono: string | null
    ciudad: string | null
    pais: string | null
    geo_country: string | null
    geo_city: string | null
    geo_country_code: string | null
    datos_fiscales: BusinessData
    config_fiscal: FiscalSettings
    /**
     * Beside it stands nif_fiscal, and only that one is in Changes. Code that shows the number a
     * page has just saved must read nif_fiscal.
     */
    cif_nif: string | null
    nif_fiscal: string | null
    razon_social: string | null
    direccion_fiscal: string | null
    modo_verifactu: string | null
    declaracion_responsable_firmada_el: string | null
    /**
     * The restaurant's own week, which weekOf falls back on for a service without hours. The
     * services form reads it and does not write it, so withServices leaves it out of its answer.
     */
    horarios: WeekHours
    /**
     * The undefined makes a reader provide for a service that has no entry. weekOf does so with
     * ??, so {} means that reservas, llevar and domicilio all go by horarios. Once one field of a
     * service is typed, withServices stores a week under its name.
     */
    horarios_servicios: Record<string, WeekHours | undefined>
    /**
     * withServices rewrites this list by date. With 2027-12-25 and 2027-01-06 stored, null for the
     * second and a new entry for the first leave one day, the new one. A stored value that is not
     * an array is read as no closed days.
     */
    dias_cerrados: ClosedDay[]
    pausa_servicios: ServicePauses
    /**
     * servicesOf takes salon, takeaway and reservas as on unless they are false, so an absent key
     * counts as on. An absent or zero max_pax_reserva reads as 8 and duracion_reserva as 90.
     * withServices spreads the stored object first, which keeps keys its form doesn't know.
     */
    config_servicio: ServiceSettings
    /**
     * The services form brings typed minutes within 0 to 120: -5 gives 0, 200 gives 120, and text
     * that is no number gives 15. A stored 200 can still be found here, since a field that was not
     * typed is passed on unchanged.
     */
    tiempo_preparacion_min: number
    /**
     * Null is a third state, and withServices keeps it: it writes a typed delivery switch and
     * otherwise puts back what was stored. With false here and config_servicio.delivery true, the
     * tests expect the delivery to be off.
     */
    reparto_activo: boolean | null
    /**
     * Apart from the domicilio entry of horarios_servicios. isClosedFor goes by that entry or by
     * horarios and does not look at this column.
     */
    horario_reparto: WeekHours | null
    delivery_lat: number | null
    delivery_lng: number | null
    delivery_direccion_formato: string | null
    config_impresoras: PrinterSettings
    config_kds: KitchenSettings
    config_alertas: AlertSettings
    config_web_buttons: unknown
    modo_comandero: string
    idiomas_carta: string[]
    bot_active: boolean
    waiter_call_active: boolean
  }
  /**
   * aceptar_acceso takes one string and answers true or false. cuenta_id may be null, so an access
   * can be known by its email before any account is tied to it.
   */
  locales_accesos: {
    id: string
    local_id: string
    email_usuario: string
    creado_el: string
    cuenta_id: string | null
  }
  /**
   * producto_id, nombre_libre and opciones_productos may each be null, so neither a product nor a
   * name can be taken for granted and a label needs a fallback.
   */
  menu_items: {
    id: string
    local_id: string
    pase_id: string
    posicion: number
    producto_id: string | null
    nombre_libre: string | null
    imagen_libre: string | null
    suplemento: number
    estacion_id: string | null
    opciones_productos: ProductChoice[] | null
    activo: boolean
    traducciones: unknown
  }
  /**
   * The names differ from the other tables: customer_id and restaurant_id stand where others have
   * cliente_id and local_id, so code that filters by local_id does not fit. menu_nombre is kept
   * beside a nullable menu_id, so a card has a name without its menu.
   */
  menu_loyalty_cards: {
    id: string
    customer_id: string
    restaurant_id: string
    menu_id: string | null
    menu_nombre: string
    current_stamps: number
    total_redeemed_menus: number
    updated_at: string
  }
  /**
   * Sits between menus and menu_items: it points up with menu_id, and the items point to it with
   * pase_id. An item has no menu_id, so finding its menu takes this row.
   */
  menu_pases: {
    id: string
    local_id: string
    menu_id: string
    nombre: string
    orden: number
    incluido_en_medio_menu: boolean
    permite_postre_pendiente: boolean
    traducciones: unknown
  }
  /**
   * The permissions and their extra charges are separate columns. recargo_dos_primeros may be null
   * while permite_dos_primeros is true, and the permission may be null too, so neither answers for
   * the other.
   */
  menus: {
    id: string
    local_id: string
    version: number
    nombre: string
    descripcion: string | null
    precio_base: number
    precio_medio_menu: number | null
    activo: boolean
    solo_camarero: boolean
    permitir_platos_otros_pases: boolean
    recargo_platos_otros_pases: number
    reglas_oro: GoldenRule[] | null
    franjas_horarias: TimeBand[]
    incluye_bebida: boolean | null
    orden: number
    creado_el: string
    traducciones: unknown
    permite_dos_primeros: boolean | null
    recargo_dos_primeros: number | null
    permite_dos_segundos: boolean | null
    recargo_dos_segundos: number | null
  }
  /**
   * Pages only read sessions. rpc_abrir_mesa answers with one, and a table keeps both
   * sesion_actual_id and ultima_sesion_id.
   */
  mesa_sesiones: {
    id: string
    local_id: string
    mesa_id: string
    estado: string
    creado_el: string
    num_comensales_pago: number | null
    pagada_el: string | null
  }
  /**
   * Pages may place and size a table and set its guests, but its state, session and split are not
   * in Changes. Those belong to functions such as rpc_abrir_mesa, rpc_dividir_cuenta and
   * rpc_liberar_mesa.
   */
  mesas: {
    id: string
    local_id: string
    salon_id: string | null
    numero_mesa: string | null
    capacidad: number | null
    pos_x: number | null
    pos_y: number | null
    forma: string | null
    escala: number | null
    qr_code_data: string | null
    estado: string
    /**
     * Many functions take p_sesion_id beside p_mesa_id, which makes it possible to tell a request
     * for an earlier sitting from one for the present. Null is allowed, so a table may have no
     * sitting.
     */
    sesion_actual_id: string | null
    pax: number | null
    comensales: number | null
    llamada_camarero: boolean | null
    cliente_id: string | null
    descuento_aplicado: boolean | null
    valor_descuento_actual: string | null
    tipo_descuento: string | null
    split_config: unknown
    pagado_en_partes: number
    barra_ofrecida_el: string | null
    version: number
    ultima_sesion_id: string | null
  }
  /**
   * A product names its modifiers in modificadores_ids, and nothing here points back. To learn who
   * uses a modifier, search the lists of the products.
   */
  modificadores: {
    id: string
    local_id: string
    version: number
    nombre: string
    tipo: string
    opciones: ModifierOption[]
  }
  notificaciones: {
    id: string
    titulo: string
    mensaje: string
    target: string
    creado_el: string
  }
  /**
   * No id: the restaurant and the notification together say what was seen.
   * mark_notification_as_read takes the same pair.
   */
  notificaciones_vistas: {
    local_id: string
    notificacion_id: string
    visto_el: string
  }
  /**
   * Closed to direct writes; the functions that take money answer with this row. comanda_id,
   * mesa_id and mesa_sesion_id may each be null, so a payment need not belong to a table or to an
   * order.
   */
  pagos: {
    id: string
    local_id: string
    tipo_pago: string
    metodo_pago: string
    importe: number
    items: OrderLine[]
    datos_cliente: unknown
    comanda_id: string | null
    mesa_id: string | null
    mesa_sesion_id: string | null
    caja_sesion_id: string | null
    split_total_partes: number | null
    split_parte_num: number | null
    numero_ticket: string | null
    ticket_fiscal_id: string | null
    estado: string
    creado_el: string
    idempotency_key: string | null
    socio_id: string | null
    anulado_el: string | null
    apertura_id: string | null
    /**
     * Kept apart from apertura_id, so a payment can name one opening of the till for the money
     * taken and another for the money given back.
     */
    devuelto_apertura_id: string | null
  }
  /**
   * Not an order of the diners, which is a comanda: its lines name ingredients and suppliers.
   * rpc_pasar_pedido_cocina moves it on, and rpc_anadir_al_pedido_cocina answers with its lines.
   */
  pedidos_cocina: {
    id: string
    local_id: string
    estado: string
    creado_el: string
    enviado_el: string | null
    recibido_el: string | null
    creado_por: string | null
  }
  /**
   * ingrediente_id, producto_manual and producto may all be null, so choose the label with a
   * fallback. cantidad is always a number, while unidad and precio_estimado may be null.
   */
  pedidos_lineas: {
    id: string
    local_id: string
    pedido_id: string
    ingrediente_id: string | null
    producto_manual: string | null
    producto: string | null
    proveedor_id: string | null
    cantidad: number
    unidad: string | null
    precio_estimado: number | null
    notas: string | null
    es_recurrente: boolean
    creado_el: string
  }
  /**
   * Table, diner and client may each be null, as may pago_id, so a pending payment can't be
   * assumed to lead to any of them. devuelto is a number, whereas sobra and avisado are flags.
   */
  pending_table_payments: {
    id: string
    local_id: string
    estado: string
    creado_el: string
    mesa_id: string | null
    comensal_id: string | null
    cliente_id: string | null
    importe: number
    cobro: unknown
    session_id: string | null
    url: string | null
    sobra: boolean
    transaccion: string | null
    pago_id: string | null
    preguntar_el: string | null
    pedido: unknown
    visitante: string | null
    motivo: string | null
    avisado: boolean
    devuelto: number
  }
  /**
   * Neither id nor local_id: a plan goes by its nombre and belongs to no single restaurant. Other
   * tables hold plans as plain strings, as plan_vendido does, so the compiler does not catch a
   * misspelt one.
   */
  planes: {
    nombre: string
    orden: number
    tipo: string
    precio_mensual: number
    bonus_euros: number
    bonus_anual: number
    preferido: boolean
  }
  /**
   * Guests read a shorter row that ends at puntos_coste and also lacks version. What follows here,
   * from the expiry of prizes to recipe and cost, is not for them.
   */
  productos: {
    id: string
    local_id: string
    version: number
    nombre: string
    descripcion: string
    imagen_url: string
    categoria_id: string | null
    orden: number | null
    activo: boolean
    destacado: boolean
    solo_menus: boolean
    /**
     * set_producto_alergeno takes one allergen with true or false and answers with a list, whereas
     * a page that goes through Changes gives the list whole. The second way can undo what somebody
     * else has just added.
     */
    alergenos: string[]
    es_vegano: boolean
    es_vegetariano: boolean
    modificadores_ids: string[]
    productos_relacionados: string[]
    traducciones: unknown
    precio_base: number
    precio_tipo: string
    /**
     * Nullable, as is unidad_peso, while precio_base is always a number. precio_tipo is a plain
     * string and does not narrow these, so check for null even where the type of price calls for a
     * weight.
     */
    precio_por_kg: number | null
    unidad_peso: string | null
    estacion_id: string | null
    /**
     * A list beside the single estacion_id. Nothing in the type keeps the two in step, so a change
     * to one has to consider the other.
     */
    estaciones_ids: string[]
    es_premio: boolean
    puntos_coste: number | null
    /**
     * dias_validez and fecha_fija_caducidad are both nullable, whatever this string says, so code
     * that works out an expiry has to provide for the one it needs being null.
     */
    tipo_caducidad: string
    dias_validez: number | null
    fecha_fija_caducidad: string | null
    receta_raciones: number | null
    receta_tiempo_prep: number | null
    receta_pasos: string | null
    receta_notas: string | null
    coste_estimado: number | null
  }
  /**
   * precio_anterior and ultima_variacion_pct may be null, so there may be nothing to compare with
   * umbral_alerta_pct, which is always set.
   */
  productos_catalogo: {
    id: string
    local_id: string
    nombre_display: string
    unidad_base: string
    precio_ultimo: number | null
    precio_anterior: number | null
    ultima_variacion_pct: number | null
    umbral_alerta_pct: number
    variacion_pendiente_revision: boolean
    actualizado_el: string
  }
  proveedores: {
    id: string
    local_id: string
    nombre: string
    contacto_nombre: string | null
    telefono: string | null
    email: string | null
    dias_reparto: string[]
    notas: string | null
  }
  /**
   * There are two amounts, and pages may write cantidad_necesaria alone: cantidad_receta is in
   * neither NewRows nor Changes.
   */
  receta_ingredientes: {
    id: string
    local_id: string
    receta_id: string
    ingrediente_id: string
    cantidad_necesaria: number | null
    cantidad_receta: number | null
  }
  /**
   * One of two recipe tables. Pages can't write here at all, while recetas_componente lets them
   * add rows.
   */
  recetas: {
    id: string
    local_id: string
    nombre: string
    categoria: string | null
    raciones_receta: number
    dificultad: string | null
    tiempo_prep: number | null
    pasos: string | null
    imagen_url: string | null
    descripcion: string | null
  }
  recetas_componente: {
    id: string
    local_id: string
    nombre: string
    categoria: string | null
    rendimiento_cantidad: number | null
    rendimiento_unidad: string | null
    tiempo_prep_min: number | null
    pasos: string | null
    notas: string | null
    coste_total_calculado: number
    updated_at: string
    imagen_url: string | null
  }
  /**
   * The product's name is kept beside a nullable producto_id, so a reward can still be named when
   * it leads to no product.
   */
  recompensas_clientes: {
    id: string
    local_id: string
    cliente_id: string
    producto_id: string | null
    producto_nombre: string
    estado: string
    fecha_expiracion: string | null
    puntos: number
    created_at: string
  }
  /**
   * fecha and hora are separate strings without a time zone. To get a moment they have to be
   * joined and read in the zona_horaria of the restaurant.
   */
  reservas: {
    id: string
    local_id: string
    version: number
    estado: string
    fecha: string
    hora: string
    pax: number
    cliente_id: string | null
    nombre_cliente: string | null
    telefono_cliente: string | null
    email_cliente: string | null
    direccion: string | null
    notas: string | null
    mesa_id: string | null
    /**
     * A list beside the nullable mesa_id. A booking may hold one, both or neither, so code that
     * looks for taken tables has to read the two.
     */
    mesas_ids: string[]
    creado_el: string
    confirmation_token: string
  }
  /**
   * Pages may add a withdrawal but not correct one, since Changes is closed for it. Each belongs
   * to an opening of the till.
   */
  retiradas_caja: {
    id: string
    local_id: string
    apertura_id: string
    importe: number
    motivo: string
    creado_el: string
  }
  salones: {
    id: string
    local_id: string
    nombre: string
    orden: number | null
    es_virtual: boolean
  }
  /**
   * No id: restaurant, series and year tell the rows apart, and rpc_verificar_cadena_fiscal takes
   * those three. Pages can't write ultimo_numero, so they have no say in the numbering.
   */
  series_fiscales: {
    local_id: string
    codigo_serie: string
    ejercicio: number
    ultimo_numero: number
    activa: boolean
  }
  /**
   * local_id may be null, so a chat need not belong to a restaurant and a list by restaurant may
   * not show them all.
   */
  soporte_chats: {
    id: string
    local_id: string | null
    estado: string
    numero_ticket: number | null
    tipo: string | null
    prioridad: number | null
    ultimo_mensaje: string | null
    creado_el: string
    actualizado_el: string
  }
  /**
   * Pages don't add messages here. Each side has its own functions, such as comercial_send_message
   * and superadmin_send_message, so autor is not an argument that a caller can choose.
   */
  soporte_mensajes: {
    id: string
    chat_id: string
    local_id: string | null
    autor: string
    contenido: string
    adjunto_url: string | null
    creado_el: string
    responde_a: string | null
  }
  superadmins: {
    id: string
    email: string
    nombre: string | null
    de_ajustes: boolean
  }
  tareas_cocina: {
    id: string
    local_id: string
    descripcion: string
    turno: string
    prioridad: string
    estado: string
    creado_por: string | null
    creado_el: string
  }
  /**
   * Amount, product and discount each have their own nullable columns, and tipo_regalo may be null
   * as well. Check the column that is needed instead of relying on the kind of card.
   */
  tarjetas_regalo: {
    id: string
    local_id: string
    codigo: string
    estado: string
    fecha_caducidad: string | null
    creado_el: string
    importe_inicial: number | null
    saldo_actual: number | null
    comprador_nombre: string | null
    comprador_telefono: string | null
    destinatario_nombre: string | null
    url_imagen: string | null
    tipo_regalo: string | null
    producto_id: string | null
    producto_nombre: string | null
    tipo_descuento: string | null
    valor_descuento: number | null
    pago_id: string | null
  }
  terminales: {
    id: string
    local_id: string
    nombre: string
    device_id: string | null
    impresora_ip: string | null
    impresora_epos: boolean
    doble_copia: boolean
    abrir_cajon: boolean
    activo: boolean
    ultimo_acceso: string | null
  }
  /**
   * Pages can't write fiscal tickets; rpc_emitir_ticket_fiscal answers with one. A correction is a
   * row of its own that names another ticket in rectifica_id.
   */
  tickets_fiscales: {
    id: string
    local_id: string
    codigo_serie: string
    ejercicio: number
    numero_ticket: number
    fecha_emision: string
    fecha: string
    total: number
    base_imponible: number
    cuota_iva: number
    iva_desglose: unknown
    items: unknown
    emisor_nif: string
    emisor_razon_social: string | null
    emisor_direccion: string | null
    receptor_nif: string | null
    receptor_nombre: string | null
    receptor_direccion: string | null
    mesa_id: string | null
    comandas_ids: string[]
    tipo_venta: string | null
    metodo_pago: string | null
    usuario_id: string | null
    rectifica_id: string | null
    motivo: string | null
    /**
     * Together with hash_actual this links the tickets into a chain, which
     * rpc_verificar_cadena_fiscal checks by series and year. A changed ticket no longer agrees
     * with its hash.
     */
    hash_anterior: string
    hash_actual: string
    qr_contenido: string
    verifactu_modo: string
    verifactu_csv: string | null
    idempotency_key: string | null
  }
  zonas_precio: {
    id: string
    local_id: string
    nombre: string
    descripcion: string | null
    recargo_pct: number
    activa: boolean
  }
  /**
   * km_min and km_max are the bounds of a zone, and the type doesn't say to which zone a shared
   * bound belongs. envio_gratis_desde may be null, which differs from 0.
   */
  zonas_reparto: {
    id: string
    local_id: string
    nombre: string
    km_min: number
    km_max: number
    coste_envio: number
    pedido_minimo: number
    tiempo_estimado_min: number
    envio_gratis_desde: number | null
    activo: boolean
  }
}

/** What guests may read of a row, who are unknown to the restaurant. */
export interface GuestRows {
  /**
   * Guests learn that a row exists and at which table. item_data, lineas and cantidad are held
   * back, so a page for guests can't build the cart from this type.
   */
  carrito_compartido: {
    id: string
    mesa_id: string
  }
  categorias: {
    id: string
    local_id: string
    nombre: string
    parent_id: string | null
    orden: number
    orden_impresion: number
    color: string | null
    icono: string | null
    prioridad: boolean
    traducciones: unknown
  }
  /**
   * Enough to match an order to its table, but not to read its lines, its total or its state.
   */
  comandas: {
    id: string
    mesa_id: string | null
  }
  /**
   * Neither nombre nor device_id is here, so this row alone doesn't tell a guest who the other
   * diner is.
   */
  comensales: {
    id: string
    sesion_id: string
  }
  /**
   * The same columns as in Rows, with nothing held back. activo is among them, so a page for
   * guests can tell whether an item is in use.
   */
  menu_items: {
    id: string
    local_id: string
    pase_id: string
    posicion: number
    producto_id: string | null
    nombre_libre: string | null
    imagen_libre: string | null
    suplemento: number
    estacion_id: string | null
    opciones_productos: ProductChoice[] | null
    activo: boolean
    traducciones: unknown
  }
  menu_pases: {
    id: string
    local_id: string
    menu_id: string
    nombre: string
    orden: number
    incluido_en_medio_menu: boolean
    permite_postre_pendiente: boolean
    traducciones: unknown
  }
  /**
   * Guests get the full row, solo_camarero included, so their page can see which menus are for the
   * waiter.
   */
  menus: {
    id: string
    local_id: string
    version: number
    nombre: string
    descripcion: string | null
    precio_base: number
    precio_medio_menu: number | null
    activo: boolean
    solo_camarero: boolean
    permitir_platos_otros_pases: boolean
    recargo_platos_otros_pases: number
    reglas_oro: GoldenRule[] | null
    franjas_horarias: TimeBand[]
    incluye_bebida: boolean | null
    orden: number
    creado_el: string
    traducciones: unknown
    permite_dos_primeros: boolean | null
    recargo_dos_primeros: number | null
    permite_dos_segundos: boolean | null
    recargo_dos_segundos: number | null
  }
  /**
   * With the current session's id a page can compare the sitting it knows with the one at the
   * table now. State, bill and client are not readable here.
   */
  mesas: {
    id: string
    sesion_actual_id: string | null
  }
  modificadores: {
    id: string
    local_id: string
    version: number
    nombre: string
    tipo: string
    opciones: ModifierOption[]
  }
  /**
   * Shorter than Rows['productos'], so a helper meant for both has to ask for no more than these
   * columns; one that wants version or coste_estimado does not compile with a guest's row.
   */
  productos: {
    id: string
    local_id: string
    nombre: string
    descripcion: string
    imagen_url: string
    categoria_id: string | null
    orden: number | null
    activo: boolean
    destacado: boolean
    solo_menus: boolean
    alergenos: string[]
    es_vegano: boolean
    es_vegetariano: boolean
    modificadores_ids: string[]
    productos_relacionados: string[]
    traducciones: unknown
    precio_base: number
    precio_tipo: string
    precio_por_kg: number | null
    unidad_peso: string | null
    estacion_id: string | null
    estaciones_ids: string[]
    es_premio: boolean
    puntos_coste: number | null
  }
}

/** A row as a page adds it, with the columns that pages may give. What the database fills in may be left out. */
export interface NewRows {
  /**
   * A column left out and one sent as null are not the same: the first leaves the value to the
   * database, the second asks for null. Where null is not offered, as for tone, leaving it out is
   * the only way to get the default.
   */
  ai_config: {
    local_id: string
    name?: string
    system_prompt?: string | null
    extra_knowledge?: string | null
    tone?: string
    creativity?: number
    priority_ids?: string[]
    openrouter_model?: string
    openrouter_api_key?: string | null
    gemini_api_key?: string | null
    updated_at?: string
  }
  /**
   * Neither id nor the moments of opening and closing can be given, so a page can't choose them.
   * fondo_caja must be written even when it is 0.
   */
  apertura_caja: {
    local_id: string
    activa?: boolean
    terminal_id?: string
    device_id?: string | null
    es_principal?: boolean
    cajero_nombre?: string | null
    fondo_caja: number
    conteo_apertura?: unknown
  }
  /**
   * Record<string, never> allows an empty object and no column: a value under any key fails to
   * compile. The table keeps its key, so a type that goes over the keys of Rows finds it here too.
   */
  caja_sesiones: Record<string, never>
  campanas: Record<string, never>
  canales_reparto: {
    /**
     * The page may choose the id itself. It then knows the id before the answer comes, and a
     * repeated insert carries the same one instead of making a second row.
     */
    id?: string
    local_id: string
    nombre: string
    color?: string
    comision_pct?: number
    campos_requeridos?: string[] | null
    tipo_cobro?: string
    frecuencia_pago?: string | null
    dia_cobro?: number | null
    activo?: boolean
    created_at?: string
  }
  carrito_compartido: Record<string, never>
  categorias: {
    id?: string
    local_id: string
    nombre: string
    parent_id?: string | null
    orden?: number
    orden_impresion?: number
    color?: string | null
    icono?: string | null
    prioridad?: boolean
    traducciones?: unknown
  }
  cierre_caja: Record<string, never>
  /**
   * Name, contact, address, tags and the VIP mark can be given. Balances, visits and the consent
   * to marketing can't, so a new client starts with what the database sets for those.
   */
  clientes: {
    id?: string
    local_id: string
    nombre?: string | null
    email?: string | null
    telefono?: string | null
    direccion?: string | null
    direccion_lat?: number | null
    direccion_lng?: number | null
    direccion_normalizada?: string | null
    direccion_lugar?: string | null
    is_vip?: boolean
    tags?: string[]
  }
  cobros_datafono: Record<string, never>
  /**
   * local_id is the one column required. pagado, metodo_pago and numero_ticket are not on offer,
   * so a page can't add an order as paid; that is left to functions such as rpc_cobrar_pedido.
   */
  comandas: {
    id?: string
    local_id: string
    mesa_id?: string | null
    sesion_id?: string | null
    tipo?: string
    estado?: string
    total?: number
    items?: OrderLine[]
    datos_cliente?: CustomerBag
    urgente?: boolean
    idempotency_key?: string | null
    impresa?: boolean
  }
  comensales: Record<string, never>
  comercial_contratos: Record<string, never>
  comercial_liquidaciones: Record<string, never>
  comercial_setups: Record<string, never>
  comercial_ventas: Record<string, never>
  comerciales: Record<string, never>
  config_marketing: {
    local_id: string
    puntos_por_euro?: number | null
    porcentaje_cashback?: number | null
    permitir_acumulacion?: boolean
    puntos_meta?: number | null
    dias_inactividad?: number | null
    premio_inactividad?: string | null
    devolver_puntos_al_caducar?: boolean
  }
  config_segmentos: {
    local_id: string
    vip_top_pct?: number | null
    vip_min_puntos?: number | null
    frecuente_min_visitas?: number | null
    frecuente_min_puntos?: number | null
    ocasional_max_dias?: number | null
    inactivo_min_dias?: number | null
  }
  crm_deal_eventos: Record<string, never>
  crm_deals: Record<string, never>
  crm_pipelines: Record<string, never>
  crm_stages: Record<string, never>
  demo_leads: Record<string, never>
  /**
   * The name and the role have to be given, while estado may be left to the database. created_at
   * can't be sent.
   */
  employees: {
    id?: string
    local_id: string
    nombre: string
    rol: string
    estado?: string
    telefono?: string | null
    pin?: string | null
    turno?: string | null
    notas?: string | null
    foto_url?: string | null
    vehiculo?: string | null
    matricula?: string | null
    zona_reparto?: string | null
    estado_rider?: string | null
  }
  envios_campana: Record<string, never>
  /**
   * local_id is not accepted although the stored row has it, so the page names the product and
   * leaves the restaurant to the database. receta_ingredientes works the same way.
   */
  escandallos: {
    id?: string
    producto_id: string
    ingrediente_id?: string | null
    receta_id?: string | null
    cantidad_necesaria: number
  }
  factura_linea_matches_pendientes: Record<string, never>
  factura_lineas: Record<string, never>
  facturas_clientes: Record<string, never>
  /**
   * Just the restaurant is required, so an expense can be stored before its figures are known. The
   * amounts by rate may be left out but not sent as null; the totals allow both.
   */
  facturas_gastos: {
    id?: string
    local_id: string
    tipo?: string
    fecha_factura?: string | null
    proveedor?: string | null
    nif?: string | null
    numero_factura?: string | null
    base_4?: number
    base_10?: number
    base_21?: number
    iva_4?: number
    iva_10?: number
    iva_21?: number
    base_imponible?: number | null
    iva_total?: number | null
    total?: number | null
    archivo_url?: string | null
    estado?: string
    categoria_id?: string | null
    deducible?: boolean
    gasto_recurrente_id?: string | null
  }
  gastos_categorias: Record<string, never>
  /**
   * nombre and importe_base have to be given beside the restaurant; frecuencia, iva_pct and
   * activo_desde may be left to the database. proximo_el is not accepted.
   */
  gastos_recurrentes: {
    id?: string
    local_id: string
    nombre: string
    proveedor_nombre?: string | null
    proveedor_nif?: string | null
    categoria_id?: string | null
    frecuencia?: string
    dia_del_mes?: number | null
    iva_pct?: number
    importe_base: number
    activo?: boolean
    activo_desde?: string
    creado_el?: string
    ultimo_generado_en?: string | null
  }
  /**
   * factor_conversion may be left out but never sent as null, while the three units allow both.
   * Clearing a unit is therefore possible, and clearing the factor is not.
   */
  ingredientes: {
    id?: string
    local_id: string
    nombre: string
    categoria?: string | null
    coste_unidad?: number
    precio_referencia?: number
    unidad_medida?: string | null
    unidad_compra?: string | null
    unidad_receta?: string | null
    factor_conversion?: number
    merma_pct?: number | null
    producto_catalogo_id?: string | null
    proveedor_id?: string | null
    es_recurrente?: boolean
    cantidad_habitual?: number | null
    stock_actual?: number | null
    stock_minimo?: number | null
  }
  kds_stations: {
    id?: string
    local_id: string
    nombre: string
    icono?: string
    color?: string
    orden?: number
    modo_flujo?: string
    categorias_asignadas?: string[]
    impresora_activa?: boolean
    impresora_ip?: string | null
    impresora_epos?: boolean
    imprimir_ticket_plato?: boolean
  }
  liquidaciones_plataforma: Record<string, never>
  locales: Record<string, never>
  /**
   * The email is all that a page adds to the restaurant's id. cuenta_id can't be given, so a page
   * can't tie an access to an account by itself.
   */
  locales_accesos: {
    local_id: string
    email_usuario: string
  }
  /**
   * pase_id is required, so the id of the menu_pases row has to be known first. That row may be
   * given an id by the page, which lets both be prepared together.
   */
  menu_items: {
    id?: string
    local_id: string
    pase_id: string
    posicion?: number
    producto_id?: string | null
    nombre_libre?: string | null
    imagen_libre?: string | null
    suplemento?: number
    estacion_id?: string | null
    opciones_productos?: ProductChoice[] | null
    activo?: boolean
    traducciones?: unknown
  }
  menu_loyalty_cards: {
    id?: string
    customer_id: string
    restaurant_id: string
    menu_id?: string | null
    menu_nombre?: string
    current_stamps?: number
    total_redeemed_menus?: number
    updated_at?: string
  }
  /**
   * orden is required here, whereas menus and categorias may leave theirs to the database. nombre
   * is optional, so a course may be stored before it has been named.
   */
  menu_pases: {
    id?: string
    local_id: string
    menu_id: string
    nombre?: string
    orden: number
    incluido_en_medio_menu?: boolean
    permite_postre_pendiente?: boolean
    traducciones?: unknown
  }
  menus: {
    id?: string
    local_id: string
    version?: number
    nombre: string
    descripcion?: string | null
    precio_base?: number
    precio_medio_menu?: number | null
    activo?: boolean
    solo_camarero?: boolean
    permitir_platos_otros_pases?: boolean
    recargo_platos_otros_pases?: number
    reglas_oro?: GoldenRule[] | null
    franjas_horarias?: TimeBand[]
    incluye_bebida?: boolean | null
    orden?: number
    creado_el?: string
    traducciones?: unknown
    permite_dos_primeros?: boolean | null
    recargo_dos_primeros?: number | null
    permite_dos_segundos?: boolean | null
    recargo_dos_segundos?: number | null
  }
  mesa_sesiones: Record<string, never>
  /**
   * qr_code_data and estado can be given with a new table and not later, since Changes has
   * neither.
   */
  mesas: {
    id?: string
    local_id: string
    salon_id?: string | null
    numero_mesa?: string | null
    capacidad?: number | null
    pos_x?: number | null
    pos_y?: number | null
    forma?: string | null
    escala?: number | null
    qr_code_data?: string | null
    estado?: string
  }
  modificadores: {
    id?: string
    local_id: string
    version?: number
    nombre: string
    tipo?: string
    opciones?: ModifierOption[]
  }
  notificaciones: Record<string, never>
  notificaciones_vistas: Record<string, never>
  pagos: Record<string, never>
  pedidos_cocina: Record<string, never>
  pedidos_lineas: Record<string, never>
  pending_table_payments: Record<string, never>
  planes: Record<string, never>
  /**
   * The restaurant and the name are enough. precio_base may be left out but not null, so a product
   * with no price given gets the one that the database sets.
   */
  productos: {
    id?: string
    local_id: string
    version?: number
    nombre: string
    descripcion?: string
    imagen_url?: string
    categoria_id?: string | null
    orden?: number | null
    activo?: boolean
    destacado?: boolean
    solo_menus?: boolean
    alergenos?: string[]
    es_vegano?: boolean
    es_vegetariano?: boolean
    modificadores_ids?: string[]
    productos_relacionados?: string[]
    traducciones?: unknown
    precio_base?: number
    precio_tipo?: string
    precio_por_kg?: number | null
    unidad_peso?: string | null
    estacion_id?: string | null
    estaciones_ids?: string[]
    es_premio?: boolean
    puntos_coste?: number | null
    tipo_caducidad?: string
    dias_validez?: number | null
    fecha_fija_caducidad?: string | null
    receta_raciones?: number | null
    receta_tiempo_prep?: number | null
    receta_pasos?: string | null
    receta_notas?: string | null
    coste_estimado?: number | null
  }
  productos_catalogo: Record<string, never>
  proveedores: {
    id?: string
    local_id: string
    nombre: string
    contacto_nombre?: string | null
    telefono?: string | null
    email?: string | null
    dias_reparto?: string[]
    notas?: string | null
  }
  receta_ingredientes: {
    id?: string
    receta_id: string
    ingrediente_id: string
    cantidad_necesaria?: number | null
  }
  recetas: Record<string, never>
  /**
   * coste_total_calculado is accepted with the new row. Changes is closed for this table, so later
   * edits go through rpc_guardar_componente.
   */
  recetas_componente: {
    id?: string
    local_id: string
    nombre: string
    categoria?: string | null
    rendimiento_cantidad?: number | null
    rendimiento_unidad?: string | null
    tiempo_prep_min?: number | null
    pasos?: string | null
    notas?: string | null
    coste_total_calculado?: number
    updated_at?: string
    imagen_url?: string | null
  }
  recompensas_clientes: Record<string, never>
  /**
   * Day, time and number of guests must be given; a table need not be, so a booking can wait for
   * one. version and confirmation_token come from the database.
   */
  reservas: {
    id?: string
    local_id: string
    estado?: string
    fecha: string
    hora: string
    pax: number
    cliente_id?: string | null
    nombre_cliente?: string | null
    telefono_cliente?: string | null
    email_cliente?: string | null
    direccion?: string | null
    notas?: string | null
    mesa_id?: string | null
    mesas_ids?: string[]
  }
  /**
   * Opening, amount and reason are all required. creado_el can't be given, so a withdrawal can't
   * be dated by the page.
   */
  retiradas_caja: {
    id?: string
    local_id: string
    apertura_id: string
    importe: number
    motivo: string
  }
  /**
   * es_virtual is not offered, so a page can't mark the room it adds as virtual.
   */
  salones: {
    id?: string
    local_id: string
    nombre: string
    orden?: number | null
  }
  series_fiscales: Record<string, never>
  soporte_chats: Record<string, never>
  soporte_mensajes: Record<string, never>
  superadmins: Record<string, never>
  tareas_cocina: {
    id?: string
    local_id: string
    descripcion: string
    turno?: string
    prioridad?: string
    estado?: string
    creado_por?: string | null
    creado_el?: string
  }
  tarjetas_regalo: Record<string, never>
  /**
   * A terminal needs a restaurant and a name. device_id may come later, since Changes accepts it
   * too.
   */
  terminales: {
    id?: string
    local_id: string
    nombre: string
    device_id?: string | null
    impresora_ip?: string | null
    impresora_epos?: boolean
    doble_copia?: boolean
    abrir_cajon?: boolean
    activo?: boolean
    ultimo_acceso?: string | null
  }
  tickets_fiscales: Record<string, never>
  zonas_precio: {
    id?: string
    local_id: string
    nombre: string
    descripcion?: string | null
    recargo_pct?: number
    activa?: boolean
  }
  /**
   * The bounds, the costs and the time may be left out, and the database's values then apply. A
   * page that shows them should read the row back instead of assuming them.
   */
  zonas_reparto: {
    id?: string
    local_id: string
    nombre: string
    km_min?: number
    km_max?: number
    coste_envio?: number
    pedido_minimo?: number
    tiempo_estimado_min?: number
    envio_gratis_desde?: number | null
    activo?: boolean
  }
}

/** What pages may change in a row. */
export interface Changes {
  /**
   * The keys are optional so that an update can name just what it changes. Null counts as a
   * change: it empties the column, and only columns that may be null accept it.
   */
  ai_config: {
    local_id?: string
    name?: string
    system_prompt?: string | null
    extra_knowledge?: string | null
    tone?: string
    creativity?: number
    priority_ids?: string[]
    openrouter_model?: string
    openrouter_api_key?: string | null
    gemini_api_key?: string | null
    updated_at?: string
  }
  apertura_caja: Record<string, never>
  caja_sesiones: Record<string, never>
  /**
   * A page may move a campaign to another state and no more: its texts, audience and discount
   * can't be altered from here.
   */
  campanas: {
    estado?: string
  }
  canales_reparto: {
    id?: string
    local_id?: string
    nombre?: string
    color?: string
    comision_pct?: number
    campos_requeridos?: string[] | null
    tipo_cobro?: string
    frecuencia_pago?: string | null
    dia_cobro?: number | null
    activo?: boolean
    created_at?: string
  }
  carrito_compartido: Record<string, never>
  categorias: {
    id?: string
    local_id?: string
    nombre?: string
    parent_id?: string | null
    orden?: number
    orden_impresion?: number
    color?: string | null
    icono?: string | null
    prioridad?: boolean
    traducciones?: unknown
  }
  cierre_caja: Record<string, never>
  /**
   * id and local_id are not offered, so a client can't be moved to another restaurant. tags is
   * given whole: start from the stored list, or the other tags are lost.
   */
  clientes: {
    nombre?: string | null
    email?: string | null
    telefono?: string | null
    direccion?: string | null
    direccion_lat?: number | null
    direccion_lng?: number | null
    direccion_normalizada?: string | null
    direccion_lugar?: string | null
    is_vip?: boolean
    tags?: string[]
  }
  cobros_datafono: Record<string, never>
  /**
   * An order is altered by functions such as rpc_guardar_pedido and rpc_pasar_pedido. They answer
   * with the stored order, which should take the place of the page's copy.
   */
  comandas: Record<string, never>
  comensales: Record<string, never>
  comercial_contratos: Record<string, never>
  comercial_liquidaciones: Record<string, never>
  comercial_setups: Record<string, never>
  comercial_ventas: Record<string, never>
  comerciales: Record<string, never>
  config_marketing: {
    local_id?: string
    puntos_por_euro?: number | null
    porcentaje_cashback?: number | null
    permitir_acumulacion?: boolean
    puntos_meta?: number | null
    dias_inactividad?: number | null
    premio_inactividad?: string | null
    devolver_puntos_al_caducar?: boolean
  }
  config_segmentos: {
    local_id?: string
    vip_top_pct?: number | null
    vip_min_puntos?: number | null
    frecuente_min_visitas?: number | null
    frecuente_min_puntos?: number | null
    ocasional_max_dias?: number | null
    inactivo_min_dias?: number | null
  }
  crm_deal_eventos: Record<string, never>
  crm_deals: Record<string, never>
  crm_pipelines: Record<string, never>
  crm_stages: Record<string, never>
  demo_leads: Record<string, never>
  /**
   * The same columns as for a new employee, without id and local_id. Setting pin to null is
   * allowed and leaves the employee without one.
   */
  employees: {
    nombre?: string
    rol?: string
    estado?: string
    telefono?: string | null
    pin?: string | null
    turno?: string | null
    notas?: string | null
    foto_url?: string | null
    vehiculo?: string | null
    matricula?: string | null
    zona_reparto?: string | null
    estado_rider?: string | null
  }
  envios_campana: Record<string, never>
  escandallos: Record<string, never>
  factura_linea_matches_pendientes: Record<string, never>
  factura_lineas: Record<string, never>
  facturas_clientes: Record<string, never>
  /**
   * Base, tax and totals are independent keys and nothing here works one out from another. A
   * change to base_10 has to bring iva_10 and the totals with it.
   */
  facturas_gastos: {
    id?: string
    local_id?: string
    tipo?: string
    fecha_factura?: string | null
    proveedor?: string | null
    nif?: string | null
    numero_factura?: string | null
    base_4?: number
    base_10?: number
    base_21?: number
    iva_4?: number
    iva_10?: number
    iva_21?: number
    base_imponible?: number | null
    iva_total?: number | null
    total?: number | null
    archivo_url?: string | null
    estado?: string
    categoria_id?: string | null
    deducible?: boolean
    gasto_recurrente_id?: string | null
  }
  gastos_categorias: Record<string, never>
  gastos_recurrentes: {
    id?: string
    local_id?: string
    nombre?: string
    proveedor_nombre?: string | null
    proveedor_nif?: string | null
    categoria_id?: string | null
    frecuencia?: string
    dia_del_mes?: number | null
    iva_pct?: number
    importe_base?: number
    activo?: boolean
    activo_desde?: string
    creado_el?: string
    ultimo_generado_en?: string | null
  }
  /**
   * stock_actual is sent as a figure, not as a difference. Two pages that both read 10 and each
   * take away 2 would both write 8, where 6 is left.
   */
  ingredientes: {
    id?: string
    local_id?: string
    nombre?: string
    categoria?: string | null
    coste_unidad?: number
    precio_referencia?: number
    unidad_medida?: string | null
    unidad_compra?: string | null
    unidad_receta?: string | null
    factor_conversion?: number
    merma_pct?: number | null
    producto_catalogo_id?: string | null
    proveedor_id?: string | null
    es_recurrente?: boolean
    cantidad_habitual?: number | null
    stock_actual?: number | null
    stock_minimo?: number | null
  }
  kds_stations: {
    id?: string
    local_id?: string
    nombre?: string
    icono?: string
    color?: string
    orden?: number
    modo_flujo?: string
    categorias_asignadas?: string[]
    impresora_activa?: boolean
    impresora_ip?: string | null
    impresora_epos?: boolean
    imprimir_ticket_plato?: boolean
  }
  /**
   * The two keys are independent, so a settlement marked as collected has its date only if both
   * are sent.
   */
  liquidaciones_plataforma: {
    estado?: string
    cobrada_el?: string | null
  }
  /**
   * What withServices answers fits here column for column. config_servicio, horarios_servicios and
   * dias_cerrados are given whole, so build them from the stored ones, as withServices does, or
   * the entries left out are lost.
   */
  locales: {
    nombre?: string
    zona_horaria?: string
    logo_url?: string | null
    color_primario?: string | null
    telefono?: string | null
    ciudad?: string | null
    pais?: string | null
    datos_fiscales?: BusinessData
    config_fiscal?: FiscalSettings
    nif_fiscal?: string | null
    razon_social?: string | null
    direccion_fiscal?: string | null
    modo_verifactu?: string | null
    declaracion_responsable_firmada_el?: string | null
    horarios?: WeekHours
    horarios_servicios?: Record<string, WeekHours | undefined>
    dias_cerrados?: ClosedDay[]
    pausa_servicios?: ServicePauses
    config_servicio?: ServiceSettings
    tiempo_preparacion_min?: number
    reparto_activo?: boolean | null
    horario_reparto?: WeekHours | null
    delivery_lat?: number | null
    delivery_lng?: number | null
    delivery_direccion_formato?: string | null
    config_impresoras?: PrinterSettings
    config_kds?: KitchenSettings
    config_alertas?: AlertSettings
    config_web_buttons?: unknown
    modo_comandero?: string
    idiomas_carta?: string[]
    bot_active?: boolean
    waiter_call_active?: boolean
  }
  locales_accesos: Record<string, never>
  menu_items: {
    id?: string
    local_id?: string
    pase_id?: string
    posicion?: number
    producto_id?: string | null
    nombre_libre?: string | null
    imagen_libre?: string | null
    suplemento?: number
    estacion_id?: string | null
    opciones_productos?: ProductChoice[] | null
    activo?: boolean
    traducciones?: unknown
  }
  menu_loyalty_cards: {
    id?: string
    customer_id?: string
    restaurant_id?: string
    menu_id?: string | null
    menu_nombre?: string
    current_stamps?: number
    total_redeemed_menus?: number
    updated_at?: string
  }
  menu_pases: {
    id?: string
    local_id?: string
    menu_id?: string
    nombre?: string
    orden?: number
    incluido_en_medio_menu?: boolean
    permite_postre_pendiente?: boolean
    traducciones?: unknown
  }
  menus: {
    id?: string
    local_id?: string
    version?: number
    nombre?: string
    descripcion?: string | null
    precio_base?: number
    precio_medio_menu?: number | null
    activo?: boolean
    solo_camarero?: boolean
    permitir_platos_otros_pases?: boolean
    recargo_platos_otros_pases?: number
    reglas_oro?: GoldenRule[] | null
    franjas_horarias?: TimeBand[]
    incluye_bebida?: boolean | null
    orden?: number
    creado_el?: string
    traducciones?: unknown
    permite_dos_primeros?: boolean | null
    recargo_dos_primeros?: number | null
    permite_dos_segundos?: boolean | null
    recargo_dos_segundos?: number | null
  }
  mesa_sesiones: Record<string, never>
  /**
   * The waiter's call can be changed here by table, while rpc_llamar_camarero takes a device's id
   * and no table. pax and comensales are separate keys, and sending one does not send the other.
   */
  mesas: {
    salon_id?: string | null
    numero_mesa?: string | null
    capacidad?: number | null
    pos_x?: number | null
    pos_y?: number | null
    forma?: string | null
    escala?: number | null
    pax?: number | null
    comensales?: number | null
    llamada_camarero?: boolean | null
    cliente_id?: string | null
  }
  /**
   * opciones is given as a whole list: change a copy of the stored one, since an option left out
   * of it is gone.
   */
  modificadores: {
    id?: string
    local_id?: string
    version?: number
    nombre?: string
    tipo?: string
    opciones?: ModifierOption[]
  }
  notificaciones: Record<string, never>
  notificaciones_vistas: Record<string, never>
  pagos: Record<string, never>
  pedidos_cocina: Record<string, never>
  pedidos_lineas: Record<string, never>
  pending_table_payments: Record<string, never>
  planes: Record<string, never>
  /**
   * es_premio and puntos_coste are separate keys, so making a product a prize doesn't give it a
   * price in points. The lists, such as alergenos and modificadores_ids, are given whole.
   */
  productos: {
    id?: string
    local_id?: string
    version?: number
    nombre?: string
    descripcion?: string
    imagen_url?: string
    categoria_id?: string | null
    orden?: number | null
    activo?: boolean
    destacado?: boolean
    solo_menus?: boolean
    alergenos?: string[]
    es_vegano?: boolean
    es_vegetariano?: boolean
    modificadores_ids?: string[]
    productos_relacionados?: string[]
    traducciones?: unknown
    precio_base?: number
    precio_tipo?: string
    precio_por_kg?: number | null
    unidad_peso?: string | null
    estacion_id?: string | null
    estaciones_ids?: string[]
    es_premio?: boolean
    puntos_coste?: number | null
    tipo_caducidad?: string
    dias_validez?: number | null
    fecha_fija_caducidad?: string | null
    receta_raciones?: number | null
    receta_tiempo_prep?: number | null
    receta_pasos?: string | null
    receta_notas?: string | null
    coste_estimado?: number | null
  }
  /**
   * A page sets the threshold and marks a variation as dealt with. Prices and the variation itself
   * can't be written from here.
   */
  productos_catalogo: {
    umbral_alerta_pct?: number
    variacion_pendiente_revision?: boolean
  }
  proveedores: {
    id?: string
    local_id?: string
    nombre?: string
    contacto_nombre?: string | null
    telefono?: string | null
    email?: string | null
    dias_reparto?: string[]
    notas?: string | null
  }
  /**
   * The amount alone can be changed. To use another ingredient a new line is needed, since
   * ingrediente_id is fixed once it is stored.
   */
  receta_ingredientes: {
    cantidad_necesaria?: number | null
  }
  recetas: Record<string, never>
  recetas_componente: Record<string, never>
  recompensas_clientes: Record<string, never>
  /**
   * mesa_id and mesas_ids are separate keys, so moving a booking to another table has to consider
   * both. version can't be sent, and neither can the restaurant.
   */
  reservas: {
    estado?: string
    fecha?: string
    hora?: string
    pax?: number
    cliente_id?: string | null
    nombre_cliente?: string | null
    telefono_cliente?: string | null
    email_cliente?: string | null
    direccion?: string | null
    notas?: string | null
    mesa_id?: string | null
    mesas_ids?: string[]
  }
  retiradas_caja: Record<string, never>
  salones: {
    nombre?: string
    orden?: number | null
  }
  series_fiscales: Record<string, never>
  soporte_chats: Record<string, never>
  soporte_mensajes: Record<string, never>
  superadmins: Record<string, never>
  tareas_cocina: {
    id?: string
    local_id?: string
    descripcion?: string
    turno?: string
    prioridad?: string
    estado?: string
    creado_por?: string | null
    creado_el?: string
  }
  /**
   * The picture is all a page may change. Code, state and balance are left to the functions that
   * sell and redeem cards.
   */
  tarjetas_regalo: {
    url_imagen?: string | null
  }
  terminales: {
    id?: string
    local_id?: string
    nombre?: string
    device_id?: string | null
    impresora_ip?: string | null
    impresora_epos?: boolean
    doble_copia?: boolean
    abrir_cajon?: boolean
    activo?: boolean
    ultimo_acceso?: string | null
  }
  tickets_fiscales: Record<string, never>
  zonas_precio: {
    id?: string
    local_id?: string
    nombre?: string
    descripcion?: string | null
    recargo_pct?: number
    activa?: boolean
  }
  /**
   * The bounds can be changed one at a time, which can part two zones: with 0 to 3 and 3 to 6,
   * lowering the first km_max to 2 leaves 2 to 3 without a zone.
   */
  zonas_reparto: {
    id?: string
    local_id?: string
    nombre?: string
    km_min?: number
    km_max?: number
    coste_envio?: number
    pedido_minimo?: number
    tiempo_estimado_min?: number
    envio_gratis_desde?: number | null
    activo?: boolean
  }
}

/** What each function takes and answers. */
export interface Functions {
  /**
   * An argument without a question mark has to be written, even if as null; one with it may be
   * left out. The answer here is a boolean, so look at it as well as at errors.
   */
  aceptar_acceso: {
    args: {
      p_acceso: string | null
    }
    answer: boolean
  }
  /**
   * clientes and con_email are separate counts, since a client's email may be null. A mailing can
   * reach no more than the second.
   */
  audiencia_campanas: {
    args: {
      p_local_id: string | null
    }
    answer: {
      segmento: string
      clientes: number
      con_email: number
    }[]
  }
  /**
   * p_numero is text and p_locales a list, so the search can span restaurants. The answer is a
   * list too: a number may be found more than once or not at all.
   */
  buscar_ticket: {
    args: {
      p_locales: string[] | null
      p_numero: string | null
    }
    answer: Sale[]
  }
  /**
   * The type does not name the keys. One that is absent reads as undefined at run time although
   * the value type is number, so provide for it.
   */
  carta_por_traducir: {
    args: {
      p_local_id: string | null
    }
    answer: Record<string, number>
  }
  /**
   * The answer is a list even for one email. Check that it has an entry before reading the first;
   * many functions below answer in this form.
   */
  check_comercial: {
    args: {
      p_email: string | null
    }
    answer: {
      id: string
      email: string
      nombre: string
      nivel: string
      activo: boolean
    }[]
  }
  check_comercial_local: {
    args: {
      p_local_id: string | null
    }
    answer: boolean
  }
  /**
   * No argument says who is asked about, so a caller can't use it to look up another person.
   */
  check_superadmin: {
    args: Record<string, never>
    answer: {
      id: string
      email: string
      nombre: string
    }[]
  }
  cierres_caja: {
    args: {
      p_locales: string[] | null
      p_desde?: string | null
      p_hasta?: string | null
      p_pagina?: number | null
    }
    answer: {
      /**
       * Kept apart from the list because p_pagina asks for a part of the closings. Don't take the
       * length of cierres for it.
       */
      total: number
      /**
       * Each entry is a full cierre_caja row with time zone, currency and tax name mixed in, as
       * p_locales may span restaurants that differ in these. A column added to Rows['cierre_caja']
       * turns up here by itself.
       */
      cierres: (Rows['cierre_caja'] &
        Pick<Sale, 'zona_horaria' | 'simbolo' | 'decimales'> & { moneda: string; impuesto: string })[]
    }
  }
  cifras_campanas: {
    args: {
      p_local_id: string | null
    }
    answer: {
      campana_id: string
      enviados: number
      abiertos: number
      pendientes: number
      fallidos: number
    }[]
  }
  /**
   * p_rango is one string where the listing functions take p_desde and p_hasta. The compiler
   * accepts any text for it, so a misspelt range is not caught.
   */
  cifras_club: {
    args: {
      p_locales: string[] | null
      p_rango: string | null
    }
    answer: {
      nuevos: number
      miembros: number
      puntos: number
      cashback: number
    }[]
  }
  /**
   * For a single restaurant, unlike the neighbours that take p_locales. pendientes holds full Sale
   * entries, so they can be listed without a second call.
   */
  cifras_en_vivo: {
    args: {
      p_local_id: string | null
      p_rango: string | null
    }
    answer: {
      desde: string
      mesas: number
      cancelaciones: number
      descuentos: number
      pendientes: Sale[]
    }[]
  }
  /**
   * Each place brings its own symbol and decimals. Format its amounts with those, and don't add up
   * places whose currencies differ.
   */
  cifras_por_sede: {
    args: {
      p_locales: string[] | null
    }
    answer: {
      local_id: string
      nombre: string
      simbolo: string
      decimales: number
      ventas: number
      pedidos: number
    }[]
  }
  cifras_reparto: {
    args: {
      p_locales: string[] | null
      p_rango: string | null
    }
    answer: {
      entregas: number
      minutos: number
      repartidores: { nombre: string; entregas: number; importe: number }[]
    }[]
  }
  /**
   * Each entry has its own symbol and decimals, so don't read just the first when p_locales names
   * several restaurants. llevar and domicilio stand beside amounts of their own, which end in
   * _importe.
   */
  cifras_ventas: {
    args: {
      p_locales: string[] | null
      p_rango: string | null
    }
    answer: {
      simbolo: string
      decimales: number
      ventas: number
      comandas: number
      ticket_medio: number
      llevar: number
      llevar_importe: number
      domicilio: number
      domicilio_importe: number
      comensales: number
      minutos_cocina: number
      minutos_mesa: number
      mesas_medidas: number
      efectivo: number
      tarjeta: number
      bizum: number
      web: number
      plataforma: number
      tarjeta_regalo: number
      otros: number
      productos: { nombre: string; cantidad: number }[]
    }[]
  }
  /**
   * Just the restaurant has to be written; leaving out the rest is allowed. The answer includes
   * balances and auth_user_id, which pages can't write through Changes.
   */
  claim_cliente_row: {
    args: {
      p_local_id: string | null
      p_nombre?: string | null
      p_telefono?: string | null
      p_direccion?: string | null
      p_direccion_lat?: number | null
      p_direccion_lng?: number | null
      p_acepta_marketing?: boolean | null
      p_direccion_lugar?: string | null
    }
    answer: {
      id: string
      nombre: string
      puntos: number
      saldo_cashback: number
      email: string
      telefono: string
      auth_user_id: string
      direccion: string
      direccion_lat: number
      direccion_lng: number
      direccion_normalizada: string
      direccion_lugar: string
    }[]
  }
  /**
   * The caller chooses the message's id, which makes it possible to recognise a message sent
   * twice. In the functions that send text p_id is optional.
   */
  client_send_image_message: {
    args: {
      p_chat_id: string | null
      p_local_id: string | null
      p_id: string | null
      p_foto: string | null
    }
    answer: null
  }
  comercial_can_cobrar_comisiones: {
    args: Record<string, never>
    answer: boolean
  }
  /**
   * Brings two tables together: name, plan and subscription status are columns of locales, while
   * period, price, bonus and date are those of comercial_ventas.
   */
  comercial_get_clientes: {
    args: {
      p_comercial_id: string | null
    }
    answer: {
      local_id: string
      nombre: string
      plan_suscripcion: string
      subscription_status: string
      periodo: string
      precio_mensual: number
      bonus_euros: number
      fecha_venta: string
    }[]
  }
  comercial_get_liquidaciones: {
    args: {
      p_comercial_id: string | null
    }
    answer: {
      id: string
      mes: string
      total_bonus: number
      total_recurrente: number
      total: number
      estado: string
      pagado_el: string
    }[]
  }
  comercial_get_mensajes: {
    args: {
      p_chat_id: string | null
      p_comercial_id: string | null
    }
    answer: {
      id: string
      autor: string
      contenido: string
      adjunto_url: string
      creado_el: string
    }[]
  }
  /**
   * One row and not a list, and no argument: a caller can't ask for the contract of somebody else
   * with it.
   */
  comercial_get_my_contrato: {
    args: Record<string, never>
    answer: Rows['comercial_contratos']
  }
  comercial_get_setups: {
    args: {
      p_comercial_id: string | null
    }
    answer: {
      id: string
      estado: string
      fecha_asignado: string
      local_nombre: string
      notas: string
      pago_comercial: number
    }[]
  }
  comercial_get_tickets: {
    args: {
      p_comercial_id: string | null
    }
    answer: {
      id: string
      estado: string
      numero_ticket: number
      tipo: string
      local_id: string
      local_nombre: string
      ultimo_mensaje: string
      actualizado_el: string
    }[]
  }
  /**
   * A null answer does not say whether anything was changed. Rely on errors, then call
   * comercial_get_setups to see the new state.
   */
  comercial_mark_setup_completed: {
    args: {
      p_setup_id: string | null
      p_comercial_id: string | null
    }
    answer: null
  }
  /**
   * nivel and porcentaje describe the present level; siguiente, siguiente_porcentaje and faltan
   * the one after it. All are typed as present, so test what comes for the highest level before
   * showing it.
   */
  comercial_resumen: {
    args: {
      p_comercial_id: string | null
    }
    answer: {
      ventas: number
      activos: number
      nivel: string
      porcentaje: number
      siguiente: string
      siguiente_porcentaje: number
      faltan: number
      avance: number
      recurrente: number
      bonus: number
    }[]
  }
  comercial_send_message: {
    args: {
      p_chat_id: string | null
      p_contenido: string | null
      p_comercial_id: string | null
      p_id?: string | null
    }
    answer: null
  }
  /**
   * p_hash_documento goes along with the signature, so the row can name the text that was signed.
   * The browser's user agent is an argument, but firma_ip is not: the page has no say in it.
   */
  comercial_sign_contrato: {
    args: {
      p_firma_b64: string | null
      p_nombre: string | null
      p_nif: string | null
      p_direccion: string | null
      p_iban: string | null
      p_telefono: string | null
      p_user_agent: string | null
      p_hash_documento: string | null
    }
    answer: Rows['comercial_contratos']
  }
  compras_de_socio: {
    args: {
      p_cliente_id: string | null
    }
    answer: {
      id: string
      tipo: string
      total: number
      creado_el: string
    }[]
  }
  compras_recurrentes: {
    args: {
      p_local_id: string | null
    }
    answer: Rows['pedidos_lineas'][]
  }
  /**
   * For the whole table, so it takes no diner. confirmar_pedido_individual takes the same three
   * ids and p_comensal_id as well.
   */
  confirmar_pedido_grupal: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_device_id: string | null
    }
    answer: string
  }
  confirmar_pedido_individual: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_comensal_id: string | null
      p_device_id: string | null
    }
    answer: string
  }
  /**
   * Takes the same filters as historial_ventas. Give both the same values, or the count and the
   * list speak of different sales.
   */
  contar_ventas: {
    args: {
      p_locales: string[] | null
      p_desde?: string | null
      p_hasta?: string | null
      p_tipo?: string | null
      p_texto?: string | null
      p_antes_de?: string | null
    }
    answer: {
      ventas: number
      sigue: string
    }
  }
  /**
   * The address and the email may be left out, yet facturas_clientes holds both as text that is
   * not null. Don't test the stored invoice for null to see whether they were given.
   */
  crear_factura_cliente: {
    args: {
      p_comanda_id: string | null
      p_cliente_nif: string | null
      p_cliente_nombre: string | null
      p_cliente_direccion?: string | null
      p_cliente_email?: string | null
    }
    answer: Rows['facturas_clientes']
  }
  crm_add_deal_event: {
    args: {
      p_deal_id: string | null
      p_tipo: string | null
      p_titulo: string | null
      p_detalle?: string | null
      p_payload?: unknown
      p_id?: string | null
    }
    answer: null
  }
  /**
   * Takes a pipeline although a deal is stored under a stage, so the first stage is not the
   * caller's choice. crm_move_deal takes it from there.
   */
  crm_create_deal: {
    args: {
      p_pipeline_id: string | null
      p_nombre_cuenta: string | null
      p_valor_mrr?: number | null
      p_plan_objetivo?: string | null
      p_contacto_nombre?: string | null
      p_contacto_email?: string | null
      p_contacto_telefono?: string | null
      p_origen?: string | null
      p_notas?: string | null
      p_id?: string | null
    }
    answer: string
  }
  /**
   * Events of several sources share one list, and fuente tells them apart. detalle may be null,
   * and ts is a string to be parsed before it is compared.
   */
  crm_get_local_timeline: {
    args: {
      p_local_id: string | null
      p_limit?: number | null
    }
    answer: { eventos: { ts: string; fuente: string; titulo: string; detalle: string | null }[] }
  }
  crm_get_pipeline: {
    args: {
      p_pipeline_id: string | null
    }
    answer: { stages: Stage[] }
  }
  crm_health_scores_all: {
    args: Record<string, never>
    answer: {
      local_id: string
      nombre: string
      owner_email: string
      ciudad: string
      score: number
      estado: string
      metricas: {
        /**
         * Null is not 0, which would read as active today. Show it as unknown, or the quietest
         * restaurants look like the busiest.
         */
        dias_sin_actividad: number | null
        comandas_7d: number
        comandas_30d: number
        pagos_30d_total: number
        simbolo: string
      }
      razones: string[]
    }[]
  }
  crm_list_pipelines: {
    args: Record<string, never>
    answer: {
      id: string
      nombre: string
    }[]
  }
  crm_move_deal: {
    args: {
      p_deal_id: string | null
      p_new_stage_id: string | null
    }
    /**
     * Both keys are optional, so a refusal can arrive as an ordinary answer with error set. Check
     * that before using new_stage.
     */
    answer: { new_stage?: string; error?: string }
  }
  cuenta_suspendida: {
    args: Record<string, never>
    answer: boolean
  }
  get_comanda_para_factura: {
    args: {
      p_comanda_id: string | null
    }
    /**
     * Three cases to tell apart: an order not yet invoiced, one that has its invoice, and null.
     * The invoiced case carries the stored facturas_clientes row type.
     */
    answer: Uninvoiced | Invoiced<Rows['facturas_clientes']> | null
  }
  get_delivery_config: {
    args: {
      p_local_id: string | null
    }
    answer: {
      delivery_lat: number
      delivery_lng: number
      delivery_direccion_formato: string
      /**
       * Follows Rows['zonas_reparto'], so a new column there appears here too. activo is left out,
       * so a caller can't sort out unused zones by itself.
       */
      zonas: Omit<Rows['zonas_reparto'], 'local_id' | 'activo'>[]
    }[]
  }
  get_public_categories: {
    args: {
      p_local_id: string | null
    }
    answer: {
      id: string
      nombre: string
    }[]
  }
  /**
   * A chosen part of locales, without the owner, the subscription or the tax numbers as columns.
   * caja_cerrada is no column of that table. rpc_carta_mesa takes its local from this answer, so a
   * change here reaches both.
   */
  get_public_local: {
    args: {
      p_local_id: string | null
    }
    answer: {
      id: string
      nombre: string
      logo_url: string
      color_primario: string
      zona_horaria: string
      config_fiscal: FiscalSettings
      idiomas_carta: string[]
      bot_active: boolean
      waiter_call_active: boolean
      config_servicio: ServiceSettings
      horarios: WeekHours
      horarios_servicios: Record<string, WeekHours | undefined>
      dias_cerrados: ClosedDay[]
      pausa_servicios: ServicePauses
      tiempo_preparacion_min: number
      reparto_activo: boolean
      horario_reparto: WeekHours | null
      config_impresoras: PrinterSettings
      es_demo: boolean
      caja_cerrada: string
    }[]
  }
  /**
   * Counts instead of tables: a visitor learns how many are free at that time, not which ones.
   */
  get_public_mesas_libres: {
    args: {
      p_local_id: string | null
      p_fecha: string | null
      p_hora: string | null
    }
    answer: {
      total: number
      libres: number
    }[]
  }
  /**
   * opciones is a list of plain strings here, not the ModifierOption objects of the modificadores
   * rows, so the two can't be used in the same place.
   */
  get_public_products: {
    args: {
      p_local_id: string | null
    }
    answer: {
      id: string
      nombre: string
      descripcion: string
      precio_base: number
      categoria_id: string
      imagen_url: string
      activo: boolean
      es_premio: boolean
      puntos_coste: number
      opciones: string[]
    }[]
  }
  /**
   * bloqueos may be null, so turn it into an empty list before looping. salones holds strings and
   * not rows, so it gives no id to look up.
   */
  get_public_reservas: {
    args: {
      p_local_id: string | null
    }
    answer: {
      nombre: string
      logo_url: string
      color_primario: string
      zona_horaria: string
      pais: string
      telefono: string
      config_servicio: ServiceSettings
      horarios: WeekHours
      dias_cerrados: ClosedDay[]
      bloqueos: BlockedSlot[] | null
      salones: string[]
    }[]
  }
  get_unread_notifications: {
    args: {
      p_local_id: string | null
    }
    answer: {
      id: string
      titulo: string
      mensaje: string
      creado_el: string
    }[]
  }
  /**
   * p_claves is unknown to the compiler, which therefore does not compare the keys with types such
   * as ServiceSettings. The answer is just as open and has to be narrowed.
   */
  guardar_ajustes: {
    args: {
      p_local_id: string | null
      p_objeto: string | null
      p_claves: unknown
    }
    answer: Record<string, unknown>
  }
  /**
   * The whole menu goes as one value of type unknown, so a wrong shape compiles and shows only
   * when it is called.
   */
  guardar_menu: {
    args: {
      p_menu: unknown
    }
    answer: string
  }
  /**
   * The ids are sent as a list, so the order is their position in it: with ['b', 'a'] b comes
   * first. p_tabla is plain text, and a wrong table name compiles.
   */
  guardar_orden: {
    args: {
      p_tabla: string | null
      p_ids: string[] | null
    }
    answer: null
  }
  /**
   * Beside the filters of contar_ventas it takes p_id and p_filas. It answers with the same
   * SalesPage as ventas_de_cierre, so one list can show either.
   */
  historial_ventas: {
    args: {
      p_locales: string[] | null
      p_desde?: string | null
      p_hasta?: string | null
      p_tipo?: string | null
      p_texto?: string | null
      p_antes_de?: string | null
      p_id?: string | null
      p_filas?: number | null
    }
    answer: SalesPage
  }
  /**
   * Both dates have to be written here, while resumen_iva lets them be left out.
   */
  libros_iva: {
    args: {
      p_local_id: string | null
      p_desde: string | null
      p_hasta: string | null
    }
    answer: StoredQuarter
  }
  mark_notification_as_read: {
    args: {
      p_notif_id: string | null
      p_local_id: string | null
    }
    answer: null
  }
  primeras_campanas: {
    args: {
      p_local_id: string | null
    }
    answer: null
  }
  /**
   * Some flags differ by little: impresoras and impresora, camareros and camareros_con_pin. Using
   * one for the other compiles and shows the wrong step as done.
   */
  primeros_pasos: {
    args: {
      p_local_id: string | null
    }
    answer: {
      categorias: boolean
      productos: boolean
      sirve_mesas: boolean
      salones: boolean
      mesas: boolean
      impresoras: boolean
      impresora: boolean
      camareros: boolean
      camareros_con_pin: boolean
      nif: boolean
      caja_abierta: boolean
      pedidos: boolean
    }[]
  }
  regalar_menu_cliente: {
    args: {
      p_cliente_id: string | null
      p_clave: string | null
      p_menu_id: string | null
    }
    answer: Rows['menu_loyalty_cards']
  }
  resolver_match_pendiente: {
    args: {
      p_match_id: string | null
      p_producto_id: string | null
    }
    answer: null
  }
  /**
   * The four segments bear the names used for the thresholds of config_segmentos, so a change to
   * those thresholds is what moves clients between these figures.
   */
  resumen_club: {
    args: {
      p_local_id: string | null
    }
    answer: {
      socios: number
      puntos: number
      cashback: number
      vip: number
      frecuente: number
      ocasional: number
      inactivo: number
      mesas_con_descuento: number
    }[]
  }
  /**
   * soportado is the tax paid on purchases and repercutido the tax charged on sales. deducible is
   * a figure of its own, as an expense may be marked as not deductible.
   */
  resumen_iva: {
    args: {
      p_local_id: string | null
      p_desde?: string | null
      p_hasta?: string | null
    }
    answer: {
      facturas: number
      gastos: number
      soportado: number
      deducible: number
      cobros: number
      ventas: number
      repercutido: number
      resultado: number
      tipo: number
    }[]
  }
  rpc_abrir_mesa: {
    args: {
      p_mesa_id: string | null
      p_local_id: string | null
      p_pax?: number | null
      p_sesion_id?: string | null
    }
    /**
     * ya_abierta lets the caller tell a session that was there before from one opened just now.
     * The table comes back as well, with the state that pages can't write themselves.
     */
    answer: { sesion: Rows['mesa_sesiones']; pax: number | null; ya_abierta: boolean; mesa: Rows['mesas'] }
  }
  /**
   * The first step of a delivery. rpc_recoger_reparto and rpc_entregar_reparto follow, and
   * rpc_soltar_reparto gives it up again; all four answer with the order's row.
   */
  rpc_aceptar_reparto: {
    args: {
      p_comanda_id: string | null
      p_nombre: string | null
      p_hora?: string | null
    }
    answer: Rows['comandas']
  }
  rpc_anadir_al_pedido_cocina: {
    args: {
      p_local_id: string | null
      p_lineas: unknown
      p_solo_si_falta?: boolean | null
    }
    answer: Rows['pedidos_lineas'][]
  }
  rpc_anotar_en_carrito: {
    args: {
      p_device_id: string | null
      p_id: string | null
      p_nota: string | null
    }
    answer: null
  }
  rpc_antiguos_comerciales: {
    args: {
      p_local_id: string | null
    }
    answer: {
      id: string
      nombre: string
    }[]
  }
  /**
   * p_visto is sent beside the new price, which makes it possible to notice that the price the
   * page was showing is no longer the stored one.
   */
  rpc_aplicar_precio_sugerido: {
    args: {
      p_producto_id: string | null
      p_precio: number | null
      p_visto: number | null
    }
    answer: null
  }
  /**
   * p_juntar has to be written, so the caller must say whether the two tables are to be joined
   * instead of relying on a default.
   */
  rpc_cambiar_mesa: {
    args: {
      p_mesa_origen: string | null
      p_mesa_destino: string | null
      p_juntar: boolean | null
      p_sesion_id?: string | null
    }
    answer: null
  }
  rpc_cambiar_pin_maestro: {
    args: {
      p_local_id: string | null
      p_pin: string | null
    }
    answer: null
  }
  /**
   * The caller lists the orders it means, which makes it possible to notice one that was added in
   * the meantime. The answer may be null, so there isn't always an order to show.
   */
  rpc_cancelar_mesa: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_comandas: string[] | null
    }
    answer: Rows['comandas'] | null
  }
  rpc_cancelar_pedido: {
    args: {
      p_comanda_id: string | null
      p_pagado: boolean | null
    }
    answer: Rows['comandas']
  }
  rpc_cancelar_pendientes: {
    args: {
      p_apertura_id: string | null
      p_visto: unknown
    }
    answer: null
  }
  /**
   * p_tipo says what is redeemed, and an amount, a product or a card goes with it. The type
   * doesn't tie them together, so leaving out the one that is needed compiles.
   */
  rpc_canjear_club: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_cliente_id: string | null
      p_clave: string | null
      p_tipo: string | null
      p_importe?: number | null
      p_producto_id?: string | null
      p_tarjeta_id?: string | null
    }
    answer: number
  }
  rpc_canjear_regalo: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_codigo: string | null
      p_clave: string | null
    }
    answer: number
  }
  rpc_cantidad_en_carrito: {
    args: {
      p_device_id: string | null
      p_id: string | null
      p_cantidad: number | null
    }
    answer: null
  }
  /**
   * No argument names the table, so the caller can't choose it, and null has to be handled. local
   * has the type of one entry of get_public_local, by index, so the two can't drift apart.
   */
  rpc_carta_mesa: {
    args: Record<string, never>
    answer: {
      mesa: { id: string; numero_mesa: string }
      local: Functions['get_public_local']['answer'][number]
      asistente: string | null
      club: ClubRules | null
    } | null
  }
  rpc_cashback_en_carrito: {
    args: {
      p_device_id: string | null
      p_id: string | null
      p_importe: number | null
    }
    answer: null
  }
  /**
   * The page sends its count and its figures for cards, other means, sales and cash, and each has
   * to be written. rpc_resumen_caja takes the same opening and gives the summary to show before
   * this call.
   */
  rpc_cerrar_caja: {
    args: {
      p_id: string | null
      p_apertura_id: string | null
      p_conteo: unknown
      p_tarjeta: number | null
      p_otros: number | null
      p_ventas: number | null
      p_efectivo: number | null
      p_notas?: string | null
      p_telefono?: string | null
    }
    answer: Rows['cierre_caja']
  }
  rpc_cliente_conocido: {
    args: {
      p_local_id: string | null
      p_telefono: string | null
      p_email?: string | null
    }
    answer: string
  }
  /**
   * Answers with the payment and with liberada, which tells whether the table is free again. A
   * page that ignores it may go on showing a table that has been settled.
   */
  rpc_cobrar_con_tarjeta_regalo: {
    args: {
      p_mesa_id: string | null
      p_codigo: string | null
      p_cobro: unknown
    }
    answer: { pago: Rows['pagos']; liberada: boolean }
  }
  /**
   * The discount is p_descuento here and p_descuento_pct in rpc_cobrar_mesa. They are not
   * interchangeable: 10 per cent of 50 is 5, not 10.
   */
  rpc_cobrar_lineas: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_lineas: unknown
      p_importe: number | null
      p_metodo_pago: string | null
      p_idempotency_key: string | null
      p_terminal?: string | null
      p_device?: string | null
      p_socio_id?: string | null
      p_descuento?: number | null
    }
    answer: { pago: Rows['pagos']; liberada: boolean }
  }
  /**
   * Make p_idempotency_key once for a payment and send the same one when repeating the request. A
   * new key for a repeat makes it look like another payment.
   */
  rpc_cobrar_mesa: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_comandas: string[] | null
      p_importe: number | null
      p_metodo_pago: string | null
      p_idempotency_key: string | null
      p_terminal?: string | null
      p_device?: string | null
      p_descuento_pct?: number | null
      p_propina?: number | null
      p_socio_id?: string | null
    }
    answer: Rows['pagos']
  }
  /**
   * Comes after rpc_dividir_cuenta, which takes the number of parts and answers with the table's
   * bill. p_division and p_parte then say which share of which split is paid.
   */
  rpc_cobrar_parte: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_division: string | null
      p_parte: number | null
      p_importe: number | null
      p_metodo_pago: string | null
      p_idempotency_key: string | null
      p_terminal?: string | null
      p_device?: string | null
      p_socio_id?: string | null
    }
    answer: { pago: Rows['pagos']; liberada: boolean }
  }
  /**
   * Answers with the order and not with the payment, unlike the functions that charge a table.
   */
  rpc_cobrar_pedido: {
    args: {
      p_comanda_id: string | null
      p_importe: number | null
      p_metodo_pago: string | null
      p_clave: string | null
      p_terminal?: string | null
      p_device?: string | null
      p_descuento_pct?: number | null
      p_propina?: number | null
      p_tarjeta?: string | null
    }
    answer: Rows['comandas']
  }
  rpc_crear_mesa_virtual: {
    args: {
      p_local_id: string | null
    }
    answer: Rows['mesas']
  }
  rpc_cuenta_mesa: {
    args: {
      p_mesa_id: string | null
    }
    answer: TableBill
  }
  rpc_cuenta_tras_rectificar: {
    args: {
      p_ticket_original_id: string | null
    }
    answer: string
  }
  /**
   * Three outcomes: a farewell, a notice of the move to another table, or null. Tell the first two
   * apart before reading their fields.
   */
  rpc_despedida: {
    args: {
      p_sesion_id: string | null
      p_device_id: string | null
    }
    answer: Farewell | Moved | null
  }
  rpc_dividir_cuenta: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
      p_partes: number | null
    }
    answer: TableBill
  }
  rpc_dividir_entre_comensales: {
    args: {
      p_device_id: string | null
      p_partes: number | null
    }
    answer: null
  }
  /**
   * Answers with a new ticket, and the original is named by its id alone.
   * rpc_cuenta_tras_rectificar takes that same original id, not the id of the correction.
   */
  rpc_emitir_rectificativa: {
    args: {
      p_ticket_original_id: string | null
      p_motivo?: string | null
      p_usuario_id?: string | null
      p_siguen_en_mesa?: boolean | null
    }
    answer: Rows['tickets_fiscales']
  }
  /**
   * Neither the number nor the hashes are arguments, so the page can't choose them. Total, base
   * and tax are sent apart and have to agree: a base of 10 with 1 of tax goes with a total of 11.
   */
  rpc_emitir_ticket_fiscal: {
    args: {
      p_local_id: string | null
      p_codigo_serie: string | null
      p_ejercicio: number | null
      p_total: number | null
      p_base_imponible: number | null
      p_cuota_iva: number | null
      p_iva_desglose: unknown
      p_items: unknown
      p_comandas_ids?: string[] | null
      p_mesa_id?: string | null
      p_tipo_venta?: string | null
      p_metodo_pago?: string | null
      p_receptor_nif?: string | null
      p_receptor_nombre?: string | null
      p_receptor_direccion?: string | null
      p_usuario_id?: string | null
      p_idempotency_key?: string | null
    }
    answer: Rows['tickets_fiscales']
  }
  rpc_enlace_factura: {
    args: {
      p_venta_id: string | null
    }
    answer: string
  }
  rpc_entrar_club: {
    args: {
      p_device_id: string | null
      p_nombre?: string | null
      p_acepta_marketing?: boolean | null
    }
    answer: Member | null
  }
  rpc_entregar_reparto: {
    args: {
      p_comanda_id: string | null
      p_hora?: string | null
      p_metodo?: string | null
    }
    answer: Rows['comandas']
  }
  rpc_enviar_carrito: {
    args: {
      p_mesa_id: string | null
      p_sesion_id: string | null
    }
    answer: string
  }
  /**
   * p_desde and p_hasta are numbers here. In the listing functions the same names take text, and
   * in rpc_pasar_pedido as well.
   */
  rpc_escalar_receta: {
    args: {
      p_producto_id: string | null
      p_desde: number | null
      p_hasta: number | null
    }
    answer: null
  }
  rpc_generar_gasto: {
    args: {
      p_recurrente_id: string | null
      p_clave: string | null
    }
    answer: Rows['facturas_gastos']
  }
  /**
   * resultado comes with each channel, so one run can end differently from channel to channel.
   * Show every entry and not one message for all.
   */
  rpc_generar_liquidaciones: {
    args: {
      p_local_id: string | null
    }
    answer: {
      canal_id: string
      canal: string
      desde: string
      hasta: string
      resultado: string
      num_pedidos: number
      total_bruto: number
    }[]
  }
  rpc_guardar_componente: {
    args: {
      p_receta_id: string | null
      p_ficha: unknown
      p_vista?: unknown
    }
    answer: null
  }
  /**
   * p_ficha is unknown to the compiler, as in rpc_guardar_componente, so its shape is not checked.
   * With a null answer the recipe has to be read again to show what is stored.
   */
  rpc_guardar_ficha_receta: {
    args: {
      p_producto_id: string | null
      p_ficha: unknown
      p_vista?: unknown
    }
    answer: null
  }
  /**
   * The stored order comes back in comanda. Use it in place of what was sent, since columns such
   * as version are not the page's to set, and read diferencia beside it.
   */
  rpc_guardar_pedido: {
    args: {
      p_pedido: unknown
      p_clave: string | null
    }
    answer: { comanda: Rows['comandas']; diferencia: number }
  }
  rpc_guardar_receta: {
    args: {
      p_receta: unknown
      p_lineas: unknown
    }
    answer: string
  }
  /**
   * p_modo decides how the table is freed and is plain text, so a wrong word compiles. The orders
   * and the session may be left out.
   */
  rpc_liberar_mesa: {
    args: {
      p_mesa_id: string | null
      p_modo: string | null
      p_comandas?: string[] | null
      p_sesion_id?: string | null
    }
    answer: null
  }
  rpc_llamar_camarero: {
    args: {
      p_llamar: boolean | null
      p_device_id?: string | null
    }
    answer: null
  }
  rpc_marcar_listo: {
    args: {
      p_device_id: string | null
      p_listo: boolean | null
    }
    answer: null
  }
  rpc_menu_del_postre: {
    args: {
      p_comanda_id: string | null
      p_linea: string | null
    }
    answer: DessertMenu | null
  }
  /**
   * Without arguments, so it can only be about the caller. Like rpc_mi_tarjeta_club and
   * rpc_entrar_club it may answer null, which a page has to show as no membership.
   */
  rpc_mi_club: {
    args: Record<string, never>
    answer: Member | null
  }
  /**
   * The device is what must be named; the session and p_marca may be left out. Null is a possible
   * answer, so a page can't assume that the device sits at a table.
   */
  rpc_mi_mesa: {
    args: {
      p_device_id: string | null
      p_marca?: string | null
      p_sesion_id?: string | null
    }
    answer: TableNow | null
  }
  rpc_mi_tarjeta_club: {
    args: {
      p_local_id: string | null
    }
    answer: Member | null
  }
  rpc_mis_compras: {
    args: {
      p_local_id: string | null
      p_despues_de?: string | null
    }
    answer: { total: number; compras: Purchase[] }
  }
  rpc_novedades: {
    args: {
      p_local_id: string | null
      p_marcas?: string[] | null
    }
    /**
     * Null can occur at three levels: the whole answer, filas, and a single number inside it. Each
     * needs its own check before the next is read.
     */
    answer: { marca: string; filas: Record<string, Record<string, number | null>> | null } | null
  }
  /**
   * p_desde says in which state the page believes the order to be. That makes it possible to
   * refuse a page with an old view instead of moving the order twice.
   */
  rpc_pasar_pedido: {
    args: {
      p_comanda_id: string | null
      p_desde: string | null
      p_hasta: string | null
    }
    answer: Rows['comandas']
  }
  rpc_pasar_pedido_cocina: {
    args: {
      p_pedido_id: string | null
      p_desde: string | null
      p_hasta: string | null
      p_vistas?: string[] | null
    }
    answer: Rows['pedidos_cocina']
  }
  rpc_pines_de_vuelta: {
    args: {
      p_local_id: string | null
      p_persona: string | null
    }
    answer: {
      id: string
      nombre: string
      rol: string
      conocido: boolean
    }[]
  }
  /**
   * Takes a code without the p_clave that rpc_canjear_regalo asks for, and answers with the
   * discount and what is left to pay.
   */
  rpc_probar_descuento: {
    args: {
      p_mesa_id: string | null
      p_codigo: string | null
    }
    answer: {
      descuento: number
      pendiente: number
    }
  }
  rpc_quitar_beneficio: {
    args: {
      p_device_id: string | null
    }
    answer: null
  }
  rpc_quitar_linea_pedido_cocina: {
    args: {
      p_linea_id: string | null
      p_estado: string | null
    }
    answer: null
  }
  rpc_recoger_reparto: {
    args: {
      p_comanda_id: string | null
      p_hora?: string | null
    }
    answer: Rows['comandas']
  }
  /**
   * p_emitir_ticket is a choice of the caller, and ticket_fiscal_id in the answer may be null, so
   * don't take a fiscal ticket for granted. Table, session and order may all be left out.
   */
  rpc_registrar_pago: {
    args: {
      p_local_id: string | null
      p_tipo_pago: string | null
      p_importe: number | null
      p_metodo_pago: string | null
      p_items?: unknown
      p_mesa_id?: string | null
      p_mesa_sesion_id?: string | null
      p_comanda_id?: string | null
      p_caja_sesion_id?: string | null
      p_split_total_partes?: number | null
      p_split_parte_num?: number | null
      p_emitir_ticket?: boolean | null
      p_datos_cliente?: unknown
      p_idempotency_key?: string | null
    }
    answer: Rows['pagos']
  }
  rpc_resumen_caja: {
    args: {
      p_apertura_id: string | null
    }
    answer: TillSummary
  }
  rpc_retirar_acceso: {
    args: {
      p_local_id: string | null
      p_persona: string | null
      p_pines: string[] | null
      p_pin_maestro?: string | null
    }
    answer: null
  }
  rpc_soltar_reparto: {
    args: {
      p_comanda_id: string | null
      p_repartidor: string | null
    }
    answer: Rows['comandas']
  }
  /**
   * No table is named, just the diner and the device, so the caller can't join a table of his
   * choice by its id.
   */
  rpc_unirse_mesa: {
    args: {
      p_nombre: string | null
      p_device_id: string | null
      p_somos_otros?: boolean | null
    }
    answer: string
  }
  rpc_vender_tarjeta_regalo: {
    args: {
      p_local_id: string | null
      p_id: string | null
      p_importe: number | null
      p_metodo_pago: string | null
      p_comprador_nombre?: string | null
      p_comprador_telefono?: string | null
      p_destinatario_nombre?: string | null
      p_terminal?: string | null
      p_device?: string | null
    }
    /**
     * The payment and the card come together, so a page can print both without reading either
     * again.
     */
    answer: { pago: Rows['pagos']; tarjeta: Rows['tarjetas_regalo'] }
  }
  rpc_verificar_cadena_fiscal: {
    args: {
      p_local_id: string | null
      p_codigo_serie: string | null
      p_ejercicio: number | null
    }
    /**
     * The list has an ok for each number. Search all of it for a false one: a first entry that is
     * in order says nothing about the rest of the chain.
     */
    answer: {
      numero: number
      ok: boolean
      motivo: string
    }[]
  }
  /**
   * The answer is a list, so check for an entry before taking the first. es_master stands apart
   * from rol, and code that grants rights has to read the two.
   */
  rpc_verificar_pin: {
    args: {
      p_local_id: string | null
      p_pin: string | null
      p_dispositivo?: string | null
    }
    answer: {
      es_master: boolean
      id: string
      nombre: string
      rol: string
      foto_url: string
      renewal_token: string
    }[]
  }
  set_producto_alergeno: {
    args: {
      p_id: string | null
      p_alergeno: string | null
      p_value: boolean | null
    }
    answer: string[]
  }
  set_producto_solo_menus: {
    args: {
      p_id: string | null
      p_value: boolean | null
    }
    answer: null
  }
  /**
   * total is repeated on every entry and not kept beside the list, so with an empty list there is
   * no total to read. Use 0 then.
   */
  socios_club: {
    args: {
      p_local_id: string | null
      p_orden?: string | null
      p_buscar?: string | null
      p_cuantos?: number | null
      p_cliente_id?: string | null
    }
    answer: {
      id: string
      nombre: string
      email: string
      telefono: string
      puntos: number
      saldo_cashback: number
      visitas: number
      total_gastado: number
      creado_el: string
      segmento: string
      puesto: number
      total: number
    }[]
  }
  soporte_get_chat: {
    args: {
      p_chat_id: string | null
    }
    answer: SupportChat | null
  }
  sumar_saldo_cliente: {
    args: {
      p_cliente_id: string | null
      p_clave: string | null
      p_puntos?: number | null
      p_cashback?: number | null
    }
    answer: Rows['clientes']
  }
  superadmin_approve_setup: {
    args: {
      p_setup_id: string | null
    }
    answer: null
  }
  /**
   * Plan and period are plain strings to the compiler. superadmin_unassign_venta is the way back
   * and needs just the restaurant.
   */
  superadmin_assign_venta: {
    args: {
      p_local_id: string | null
      p_comercial_id: string | null
      p_plan: string | null
      p_periodo: string | null
      p_business_price?: number | null
    }
    answer: null
  }
  superadmin_create_comercial: {
    args: {
      p_email: string | null
      p_nombre: string | null
      p_telefono?: string | null
    }
    answer: null
  }
  superadmin_create_setup: {
    args: {
      p_comercial_id: string | null
      p_local_id: string | null
      p_precio_cobrado: number | null
      p_pago_comercial: number | null
      p_notas?: string | null
    }
    answer: null
  }
  superadmin_dar_baja_comercial: {
    args: {
      p_comercial_id: string | null
    }
    answer: null
  }
  /**
   * locales has an eliminado_el column, and superadmin_get_locales_eliminados_ids lists such
   * restaurants. A deleted one can therefore still be a row, and lists have to allow for that.
   */
  superadmin_delete_local: {
    args: {
      p_local_id: string | null
    }
    answer: null
  }
  superadmin_generate_liquidacion: {
    args: {
      p_mes: string | null
    }
    answer: {
      out_comercial_id: string
      out_comercial_nombre: string
      out_nivel: string
      out_ventas_mes: number
      out_bonus: number
      out_bonus_anual: number
      out_recurrente: number
      out_setups: number
      out_premio: number
      out_total: number
    }[]
  }
  superadmin_get_chats: {
    args: {
      p_chat_id?: string | null
    }
    answer: {
      id: string
      estado: string
      numero_ticket: number
      tipo: string
      prioridad: number
      local_id: string
      local_nombre: string
      ultimo_mensaje: string
      actualizado_el: string
    }[]
  }
  superadmin_get_comerciales: {
    args: Record<string, never>
    answer: {
      id: string
      nombre: string
      email: string
      telefono: string
      nivel: string
      porcentaje: number
      activo: boolean
      fecha_baja: string
      objetivo_anual_ventas: number
      objetivo_anual_premio: number
      total_ventas: number
      clientes_activos: number
      comision_mes: number
    }[]
  }
  /**
   * The full row of one contract. superadmin_get_contratos answers a list with a few columns and
   * without the text and the signature; its contrato_id is what goes in here.
   */
  superadmin_get_contrato_full: {
    args: {
      p_contrato_id: string | null
    }
    answer: Rows['comercial_contratos']
  }
  superadmin_get_contratos: {
    args: Record<string, never>
    answer: {
      contrato_id: string
      comercial_nombre: string
      comercial_email: string
      firmado_el: string
      nif_dni: string
      iban: string
    }[]
  }
  /**
   * The date is called creado_en here and creado_el in the row, so an entry can't be passed where
   * a locales row is expected.
   */
  superadmin_get_locales: {
    args: Record<string, never>
    answer: {
      id: string
      nombre: string
      email: string
      owner_email: string
      ciudad: string
      creado_en: string
      suspendido: boolean
      subscription_status: string
      plan_suscripcion: string
    }[]
  }
  superadmin_get_locales_eliminados_ids: {
    args: Record<string, never>
    answer: {
      id: string
    }[]
  }
  superadmin_get_locales_status: {
    args: Record<string, never>
    answer: {
      id: string
      subscription_status: string
    }[]
  }
  superadmin_get_mensajes: {
    args: {
      p_chat_id: string | null
    }
    answer: {
      id: string
      autor: string
      contenido: string
      adjunto_url: string
      creado_el: string
    }[]
  }
  superadmin_get_notifications: {
    args: {
      p_limit?: number | null
    }
    answer: {
      id: string
      titulo: string
      mensaje: string
      target: string
      creado_el: string
      vistas: number
    }[]
  }
  superadmin_get_setups: {
    args: Record<string, never>
    answer: {
      id: string
      comercial_id: string
      comercial_nombre: string
      local_id: string
      local_nombre: string
      estado: string
      fecha_asignado: string
      fecha_completado: string
      precio_cobrado: number
      pago_comercial: number
      notas: string
    }[]
  }
  superadmin_mark_liquidacion_paid: {
    args: {
      p_liquidacion_id: string | null
    }
    answer: null
  }
  superadmin_reject_setup: {
    args: {
      p_setup_id: string | null
      p_motivo?: string | null
    }
    answer: null
  }
  superadmin_resolve_chat: {
    args: {
      p_chat_id: string | null
    }
    answer: null
  }
  superadmin_send_message: {
    args: {
      p_chat_id: string | null
      p_contenido: string | null
      p_id?: string | null
    }
    answer: null
  }
  /**
   * Differs from superadmin_send_message by p_foto, which has to be written even when there is no
   * picture; send null then.
   */
  superadmin_send_message_v2: {
    args: {
      p_chat_id: string | null
      p_contenido: string | null
      p_foto: string | null
      p_id?: string | null
    }
    answer: null
  }
  superadmin_send_notification: {
    args: {
      p_target: string | null
      p_titulo: string | null
      p_mensaje: string | null
      p_id?: string | null
    }
    answer: null
  }
  superadmin_set_objetivo_anual: {
    args: {
      p_comercial_id: string | null
      p_ventas: number | null
      p_premio: number | null
    }
    answer: null
  }
  superadmin_unassign_venta: {
    args: {
      p_local_id: string | null
    }
    answer: null
  }
  /**
   * Name, telephone and activo must be written each time. Send the present values of those that
   * are to stay, since a null is a value too.
   */
  superadmin_update_comercial: {
    args: {
      p_id: string | null
      p_nombre: string | null
      p_telefono: string | null
      p_activo: boolean | null
    }
    answer: null
  }
  superadmin_update_local: {
    args: {
      p_local_id: string | null
      p_suspendido: boolean | null
    }
    answer: null
  }
  /**
   * Each entry names its day. Place the amounts in a chart by dia and not by position, which would
   * go wrong if a day had no entry.
   */
  ventas_cerradas: {
    args: {
      p_locales: string[] | null
      p_desde: string | null
      p_hasta: string | null
      p_por: string | null
    }
    answer: {
      dia: string
      importe: number
    }[]
  }
  ventas_de_cierre: {
    args: {
      p_cierre_id: string | null
      p_antes_de?: string | null
      p_id?: string | null
    }
    answer: SalesPage
  }
  /**
   * hora says to which hour an amount belongs, so use it and not the index: an entry with hora 13
   * may well be the first of the list.
   */
  ventas_por_hora: {
    args: {
      p_locales: string[] | null
      p_rango: string | null
    }
    answer: {
      hora: number
      importe: number
    }[]
  }
}
