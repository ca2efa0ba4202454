/** Requests of owners and managers in the back office. */
import type { ExpenseReading } from '../expense-reading.ts'
import type { QuarterSums, Voucher } from '../quarter-books/books.ts'
import type { ScannedDish } from '../scanned-dishes.ts'
import type { InvoiceLine } from '../supplier-invoices.ts'
import { type Done, takes } from './contract.ts'
import { flag, id, list, number, object, optional, orNull, text, whole } from './shapes.ts'

const local_id = id
const maybeText = optional(orNull(text))
const maybeNumber = optional(orNull(number))

const quarter = object({ local_id, anio: whole(2000, 2100), trimestre: whole(1, 4) })

interface Restaurant {
  id: string
  nombre: string
  logo_url: string | null
  color_primario: string | null
  config_fiscal: object
}

interface NewRestaurant extends Restaurant {
  /** Told only here and in the mail to the owner, and only of a restaurant that is new. */
  pin_maestro?: string
  /** Whether that mail went out. */
  pin_enviado?: boolean
}

/** The reading of a supplier's document. Missing fields count as empty. */
const reading = object({
  proveedor: optional(text),
  nif: optional(text),
  fecha: maybeText,
  base_4: optional(number),
  base_10: optional(number),
  base_21: optional(number),
  iva_4: optional(number),
  iva_10: optional(number),
  iva_21: optional(number),
  total: optional(number),
  lineas: optional(
    list(
      object({
        producto: text,
        cantidad: optional(number),
        unidad: optional(text),
        precio_unitario: optional(number),
        total: optional(number),
        iva_pct: optional(number),
      }),
      300,
    ),
  ),
})

export const office = {
  /** Opens a demo for a visitor, whoever that is. `entrada` signs in there as its manager, until it ends. */
  'create-demo-session': takes(
    object({
      nombre: text,
      email: text,
      telefono: maybeText,
      restaurante: maybeText,
      localidad: maybeText,
    }),
    5,
  ).answers<{ entrada: string; restaurante: Restaurant }>(),

  /** The sign-up form's data of the restaurant; its owner is the caller. An account that has a restaurant gets that one back. */
  'create-free-restaurant': takes(
    object({
      nombre: maybeText,
      localidad: maybeText,
      ciudad: maybeText,
      pais: maybeText,
      telefono: maybeText,
      empleados: maybeText,
      moneda_codigo: maybeText,
      moneda_simbolo: maybeText,
      moneda_decimales: maybeNumber,
      impuesto_nombre: maybeText,
      impuesto_pct: maybeNumber,
      geo_country: maybeText,
      geo_city: maybeText,
      geo_country_code: maybeText,
      /** The device's time zone: the restaurant's day begins and ends by it. */
      zona_horaria: maybeText,
    }),
  ).answers<NewRestaurant>(),

  /** `pin_enviado`: whether the PIN went to the owner by mail. Asked again for the same `id`, it makes no other restaurant. */
  'create-further-restaurant': takes(
    object({ id, nombre: text, pin: text, zona_horaria: maybeText }),
  ).answers<{ pin_enviado: boolean }>(),

  /** Fails with the card provider's reason when guests could not pay with this key. */
  'try-card-key': takes(object({ local_id, key: text })).answers<Done>(),

  /** `enviado` is false where the owner has to pass the link on. */
  'invite-manager': takes(object({ acceso_id: id })).answers<{ enviado: boolean }>(),

  // ---------------------------------------------------------------- the menu

  /** The dishes of a photographed menu; `prueba` when the stand-in has read the sample. */
  'process-menu': takes(
    object({
      localId: id,
      /** A JPEG in Base64. */
      image: text,
    }),
    2100,
  ).answers<{ platos: ScannedDish[]; prueba: boolean }>(),

  /** The number of translated rows of each table, and of those left. Zeros: there was nothing to do. */
  'translate-carta': takes(object({ local_id, target_lang: text })).answers<{
    ok: boolean
    traducidos: Record<string, number>
    quedan: number
    /** The stand-in has translated them. */
    prueba?: boolean
  }>(),

  // ---------------------------------------------------------------- expenses

  /** The reading of an expense document; `prueba` when the stand-in has read its sample. */
  'read-expense': takes(
    object({
      local_id,
      /** In Base64. */
      image: text,
      media_type: text,
    }),
    7000,
  ).answers<{ leida: ExpenseReading; prueba: boolean }>(),

  /** The lines of a supplier's invoice, for the prices of the ingredients. */
  'read-supplier-invoice': takes(
    object({
      local_id,
      /** In Base64. */
      image: text,
      media_type: text,
    }),
    7000,
  ).answers<{ lineas: InvoiceLine[]; prueba: boolean }>(),

  'store-expense': takes(
    object({
      /** Made by the page: an expense that is sent twice is stored once. */
      id,
      local_id,
      leida: reading,
      tipo: text,
      numero_factura: maybeText,
      categoria_id: optional(orNull(id)),
      deducible: flag,
      /** Its products are for the kitchen: the lines are stored too. */
      escandallos: flag,
      /** The content in Base64. */
      archivo: optional(orNull(object({ nombre: text, tipo: text, contenido: text }))),
    }),
    11_500,
  ).answers<Done>(),

  'match-invoice-products': takes(object({ local_id, factura_id: id })).answers<{
    /** New in the catalogue. */
    created: { id: string }[]
    /** Known; `alerta` where the price has risen by more than the owner allows. */
    matched: { id: string; alerta: boolean }[]
    /** Left to the owner. */
    pending: { id: string }[]
  }>(),

  /** The books as spreadsheets in Base64, and where the documents are that belong to them. */
  'generate-aeat-book': takes(quarter).answers<{
    recibidas_b64: string
    emitidas_b64: string
    resumen_b64: string
    soportes: Voucher[]
    stats: QuarterSums
  }>(),

  /**
   * `enviado` is false without a mail server. `faltan` counts the documents that could not be read, `no_caben` those that are too
   * much for a mail, which names them.
   */
  'send-gestor-email': takes(quarter).answers<{ enviado: boolean; faltan?: number; no_caben?: number }>(),
}
