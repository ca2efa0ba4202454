/** Requests of guests who are not at a table: on the restaurant's web pages, and behind links in its mails. */
import type { WebReceipt } from '../web-orders.ts'
import { type Done, takes } from './contract.ts'
import {
  address,
  either,
  flag,
  id,
  list,
  number,
  object,
  oneOf,
  optional,
  orNull,
  text,
  whole,
} from './shapes.ts'

export interface GuestBooking {
  restaurant: string
  color_primario: string | null
  fecha: string
  hora: string
  pax: number
  estado: string
}

export const guestsFromHome = {
  'create-order-payment': takes(
    object({
      /** Made by the page: sent again, because no answer came, it is the same order. */
      id,
      /** Earlier orders of the same guest, changed since. */
      anteriores: optional(list(id, 10)),
      local_id: id,
      tipo: oneOf('Domicilio', 'Para Llevar'),
      items: list(
        object({
          producto_id: id,
          cantidad: whole(1, 1_000_000),
          es_canje: flag,
          /** The options that the page named with it. */
          opciones: optional(list(text, 100)),
          /** The points that the page showed for one. */
          puntos: optional(number),
        }),
        5000,
      ),
      /** The total that the page showed. */
      total: number,
      /** So much of the member's balance. */
      cashback: optional(number),
      /** A club member with this e-mail or telephone earns points with the order. */
      sumar_puntos: optional(flag),
      nombre: text,
      telefono: text,
      email: text,
      /** For later: "2027-01-31" and "21:15". */
      fecha: optional(orNull(text)),
      hora: optional(orNull(text)),
      /** Of an order as soon as possible: the day that the page showed for it, as the kitchen was closed. */
      abre: optional(orNull(text)),
      direccion: optional(text),
      cp: optional(text),
      piso: optional(text),
      notas_reparto: optional(text),
      /** The chosen address, by its id at the maps service, and the house where that knows only the street. */
      lugar: optional(orNull(text)),
      numero: optional(text),
      return_url: address,
    }),
  ).answers<{
    /** Where it is paid. */
    url?: string | null
    /** Where it goes on when nothing is left to pay. */
    redirect_url?: string
    no_payment_required?: boolean
  }>(),

  /** By the checkout at the card provider, or the id under which the page has sent the order. */
  'confirm-order-payment': takes(either(object({ session_id: text }), object({ id }))).answers<{
    /** Under which the page has sent it. */
    id: string
    estado: 'pendiente' | 'recibido' | 'cancelado' | 'devuelto'
    /** The card does not take the money back, so the restaurant gives it. */
    en_caja: boolean
    importe: number
    /** Why it was not made. */
    motivo: string | null
    /** "2027-01-31T21:15", of an order for later. */
    hora: string | null
    puntos_ganados: number
    cashback_ganado: number
    /** Once it is there. */
    recibo?: WebReceipt
  }>(),

  'request-booking': takes(
    object({
      /** Made by the page: a booking that is sent again, because no answer came, is the same one. */
      id,
      local_id: id,
      nombre_cliente: text,
      telefono_cliente: text,
      email_cliente: text,
      fecha: text,
      hora: text,
      pax: number,
      notas: orNull(text),
    }),
  ).answers<Done>(),

  /** By the token in the link. Without an action the booking is only shown. */
  'reserva-confirm': takes(object({ token: optional(text), action: optional(text) })).answers<
    | { reserva: GuestBooking; error?: undefined }
    /** In words for the guest. */
    | { error: string; reserva?: undefined }
  >(),

  /** Whose mails they are that came with this token; with `baja` nobody gets them by it any more. */
  'leave-mails': takes(object({ token: orNull(text), baja: optional(flag) })).answers<{
    restaurante: string | null
  }>(),

  'send-invoice': takes(object({ id })).answers<{ enviado: boolean }>(),
}
