/** The settings objects of a restaurant, as far as its apps read them. */

/** `config_impresoras` */
export interface PrinterSettings {
  /** Prints receipts; only a printer that speaks ePOS-Print is used. */
  bar?: string
  bar_epos?: boolean
  bar_alias?: string
  kitchen?: string
  kitchen_epos?: boolean
  kitchen_alias?: string
  /** Kitchen tickets come twice. */
  double_copy?: boolean
  /** Unless it is false. */
  open_drawer?: boolean
  print_timeout_ms?: number | string
  ticket_design?: TicketDesign
  integraciones?: PaymentSettings
}

/** The texts on the restaurant's tickets. */
export interface TicketDesign {
  name?: string
  cif?: string
  address?: string
  phone?: string
  footer?: string
  /** Both stand on the ticket unless they are switched off. */
  show_logo?: boolean
  show_qr?: boolean
}

/** Which ways of paying the restaurant has switched on. */
export interface PaymentSettings {
  cash_enabled?: boolean
  stripe_enabled?: boolean
  /** Dots where there is one. The key itself stays in the backend. */
  stripe_key?: string
  /** Why the card provider has refused the last guest who wanted to pay, in its words. */
  stripe_fallo?: string
  /** Dots likewise: signs what the card provider tells by itself. */
  stripe_webhook_secret?: string
  mypos_enabled?: boolean
  /** The card terminal at the till, the shop that it stands in, and the account that charges on it. */
  mypos_tid?: string
  mypos_wallet?: string
  mypos_api_user?: string
  mypos_model?: string
  bank_enabled?: boolean
  nfc_enabled?: boolean
}

/** `config_kds` */
export interface KitchenSettings {
  ocultar_espera?: boolean
}

/** `datos_fiscales` */
export interface BusinessData {
  nif?: string
  /** The tax id as given when it was registered. */
  cif?: string
  razon_social?: string
  /** Where it is, as given when it was registered. */
  direccion?: string
  ciudad?: string
  /** As given when it was registered. */
  telefono?: string
  /** The address on its tickets. */
  address?: string
  phone?: string
  /** The tax rate in per cent. */
  iva?: number | string
  average_spend_target?: number | string
  /** A cook's wage for a month, and the hours of work in it. */
  mano_obra_salario_mes?: number | null
  mano_obra_horas_mes?: number | null
}

/** `config_fiscal` */
export interface FiscalSettings {
  /** In which its tickets are numbered. */
  serie?: string
  /** The usual tax rate in per cent. */
  iva?: number
  /** The code by which `domain/countries.ts` knows its country. */
  pais?: string
  impuesto_nombre?: string
  /** ISO 4217. */
  moneda?: string
  moneda_simbolo?: string
  moneda_decimales?: number
  pie_ticket?: string
  nota_legal?: string
}

/** `config_servicio` */
export interface ServiceSettings {
  salon?: boolean
  takeaway?: boolean
  delivery?: boolean
  reservas?: boolean
  /** The largest party that books online, and for how many minutes. */
  max_pax_reserva?: number
  duracion_reserva?: number
  metodos_pago_llevar?: string[]
  metodos_pago_domicilio?: string[]
  metodos_pago_web?: string[]
  /** Of deliveries that are ordered online, for restaurants without zones on the map. */
  tarifa_envio?: number
  minimo_delivery?: number
  codigos_postales_permitidos?: string[]
  /** The accountant, who gets the books of each quarter. */
  gestor_email?: string
}

/** `config_alertas`: what the boss is told of, and where. */
export interface AlertSettings {
  whatsapp?: string
  email?: string
  cierre_wa?: boolean
  delivery_wa?: boolean
  stock_email?: boolean
}
