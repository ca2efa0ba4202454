/** Requests of the phones of guests at a table. */
import type { Functions } from '../rows.ts'
import { type Done, takes } from './contract.ts'
import { address, flag, id, list, number, object, oneOf, optional, orNull, text, whole } from './shapes.ts'

const device_id = text

/** A dish of a set menu, as `namesOf` names it. */
const menuDish = object({
  course: text,
  dish: text,
  product: optional(text),
  options: list(object({ group: text, name: text }), 50),
  units: whole(1, 40),
})

export const guestsAtTable = {
  'add-to-cart': takes(
    object({
      /** Made by the page: a line that is sent again, because no answer came, is the same one. */
      id,
      device_id,
      producto_id: id,
      /** By the id of their group and their own name. */
      opciones: list(object({ grupo: text, nombre: text }), 100),
      nota: text,
      cantidad: whole(1, 1000),
    }),
  ).answers<Done>(),

  'add-menus-to-cart': takes(
    object({
      device_id,
      /** Made by the page, one for each menu: sent again, because no answer came, they are the same menus. */
      ids: list(id, 50),
      menu: id,
      size: whole(1, 50),
      half: flag,
      /** Courses that are served twice. */
      doubled: list(text, 50),
      dishes: list(menuDish, 400),
      /** The price that the page showed. */
      total: number,
    }),
  ).answers<Done>(),

  /** For a set menu whose dessert was left for later. */
  'choose-menu-dessert': takes(
    object({ device_id, order_id: id, line_id: text, dish: menuDish }),
  ).answers<Done>(),

  'take-club-prize': takes(
    object({
      /** Made by the page: a prize that is sent for again, because no answer came, is the same one. */
      id,
      device_id,
      producto_id: id,
      /** A prize that the member has taken before. */
      recompensa_id: optional(orNull(id)),
      /** The points that the page showed. */
      puntos: optional(number),
    }),
  ).answers<Done>(),

  'create-table-payment': takes(
    object({
      /** Made by the page for one checkout: asked for again, it is the same one. */
      id,
      device_id,
      /** The whole bill, what this diner has ordered, some lines, or one part of a divided bill. */
      mode: oneOf('all', 'mine', 'lines', 'part'),
      /** As `linesToPay` makes them. */
      lines: optional(list(object({ comanda_id: id, position: number, unidades: number }), 500)),
      division: optional(id),
      /** From 1. */
      part: optional(number),
      /** The amount that the screen showed. */
      amount: number,
      return_url: address,
    }),
  ).answers<
    | {
        /** The card page. */
        url: string
        session_id: string
        paid?: undefined
      }
    /** Nothing is left to pay. */
    | { paid: true }
  >(),

  'confirm-table-payment': takes(
    object({
      /** As `create-table-payment` answered it. */
      session_id: text,
      /** The diner came back without paying: nobody can pay it any more. */
      cancel: optional(flag),
      /** The page knows the payment only by the address to which the card page has led back. */
      despedida: optional(flag),
    }),
  ).answers<{
    estado: 'pendiente' | 'pagado' | 'cancelado' | 'devuelto'
    importe: number
    numero_ticket: string | null
    /** Asked for, of a payment that is registered: what whoever has paid is thanked with. */
    despedida: Functions['rpc_despedida']['answer']
  }>(),

  'tarvo-bot-chat-final': takes(
    object({
      message: text,
      history: optional(list(object({ role: oneOf('user', 'ai'), text }), 100)),
      /** In which language the menu is read. */
      lang: optional(text),
      /** Of a guest's phone. */
      device_id: optional(text),
      /** Of whoever tries the assistant out. */
      local_id: optional(id),
      /** Settings that a manager tries before they are stored. From others they count for nothing. */
      config: optional(
        object({
          name: optional(text),
          tone: optional(text),
          system_prompt: optional(text),
          extra_knowledge: optional(text),
          openrouter_model: optional(text),
          openrouter_api_key: optional(text),
          priority_dishes: optional(list(text, 5000)),
        }),
      ),
    }),
  ).answers<{
    text: string
    /** A free model answered. */
    isFreeModel: boolean
  }>(),
}
