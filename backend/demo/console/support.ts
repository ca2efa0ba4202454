/** Support chats of some restaurants and a visitor: some wait for a person, some are settled. */
import type { Query } from '../../server/database/index.ts'
import { clockFrom } from '../clock.ts'
import { restaurantId } from '../restaurant.ts'
import { add, idOf } from '../rows.ts'
import { customerId } from './restaurants.ts'

interface Chat {
  /** Null for a visitor of the public site. */
  restaurant: string | null
  /**
   * Written as it stands, and independent of `tipo`: a chat can be 'activo' without having a
   * ticket.
   */
  estado: 'pendiente_humano' | 'activo' | 'resuelto'
  /** Of the chats that have a ticket. */
  tipo?: 'averia' | 'duda'
  /** Minutes since its last message; the others came some minutes apart. */
  ago: number
  /**
   * Oldest first. The times are counted back from the last one, whose text is also stored as the
   * chat's ultimo_mensaje. The third element is there only for a message with an attachment.
   */
  said: [autor: 'cliente' | 'ia' | 'humano', contenido: string, adjunto_url?: string][]
}

/**
 * No two chats may share the same `ago`, since their ids are made from it.
 */
const chats: Chat[] = [
  {
    restaurant: customerId('Taberna Los Faroles'),
    estado: 'resuelto',
    tipo: 'duda',
    ago: 4300,
    said: [
      ['cliente', '¿Puedo cambiar un ticket que ya está cobrado?'],
      ['ia', 'Un ticket cobrado no se cambia: se rectifica desde el historial, y se cobra de nuevo.'],
      ['cliente', 'No encuentro dónde.'],
      [
        'humano',
        'Hola, Rafael. En el Dashboard, baja a «Historial de Comandas», abre el ticket y pulsa «Rectificar».',
      ],
      ['cliente', '¡Hecho! Muchas gracias.'],
    ],
  },
  {
    restaurant: restaurantId,
    estado: 'activo',
    ago: 95,
    said: [
      ['cliente', '¿Cómo pongo el menú del día solo a mediodía?'],
      ['ia', 'En «Carta», abre el menú y añade una franja horaria: fuera de ella nadie lo ve ni lo pide.'],
    ],
  },
  {
    restaurant: customerId('La Tasca de Amparo'),
    estado: 'pendiente_humano',
    tipo: 'duda',
    ago: 38,
    said: [
      ['cliente', '📸 Fotografía enviada', '/demo/paella.svg'],
      ['cliente', '¿Esta foto vale para la carta, o se verá cortada en los móviles?'],
    ],
  },
  {
    restaurant: customerId('Hamburguesería Doble B'),
    estado: 'pendiente_humano',
    tipo: 'averia',
    ago: 12,
    said: [
      ['cliente', 'La impresora de cocina no saca nada desde las ocho'],
      [
        'ia',
        '¿Está encendida y en la misma red que la caja? En «Impresoras», el botón «Probar» le envía una prueba.',
      ],
      ['cliente', 'Sí, y la prueba tampoco sale. Tenemos el local lleno, ayuda por favor'],
    ],
  },
  {
    restaurant: null,
    estado: 'activo',
    ago: 7,
    said: [
      ['cliente', 'Tengo un bar con seis mesas, ¿me sirve?'],
      ['ia', 'Sí. Puedes empezar gratis con las comandas y la caja, en los móviles que ya tienes.'],
    ],
  },
]

/**
 * Of a chat's fields only `ago` goes into the id. Changing it moves the chat in time and also
 * gives it, and its messages, other ids.
 */
const idOfChat = ({ ago }: Chat) => idOf('support chat', `${ago}`)
/**
 * What removeConsole deletes by. It comes from the same function as the stored ids, so a chat
 * added above is removed too.
 */
export const chatIds = chats.map(idOfChat)

export async function addSupportChats(query: Query) {
  // One clock for both inserts, so that a chat and its messages are dated from the same instant.
  const clock = clockFrom(Date.now())
  // Three minutes lie between messages, counted back from the last. With `ago` 12 and three
  // messages they fall 18, 15 and 12 minutes ago; the first of these also dates the chat.
  const sentAt = ({ ago, said }: Chat, place: number) => clock.ago(ago + 3 * (said.length - 1 - place))
  // A chat without `tipo` has no priority either; with one, 'averia' gives 1 and 'duda' 2. The
  // attachment is not part of ultimo_mensaje, only the text.
  await add(
    query,
    'soporte_chats',
    chats.map(chat => ({
      id: idOfChat(chat),
      local_id: chat.restaurant,
      estado: chat.estado,
      tipo: chat.tipo ?? null,
      prioridad: chat.tipo ? { averia: 1, duda: 2 }[chat.tipo] : null,
      ultimo_mensaje: chat.said.at(-1)?.[1] ?? null,
      creado_el: sentAt(chat, 0),
      actualizado_el: clock.ago(chat.ago),
    })),
  )
  // Numbers come from the database's own sequence, so later tickets go on after them. The inner
  // select sorts by creation and nextval then counts through it: of the chats above, the one from
  // 4312 minutes ago is numbered before those from 41 and 18. Chats without `tipo` stay without a
  // number.
  await query(`update public.soporte_chats c set numero_ticket = numbered.numero
    from (select id, nextval('private.ticket_numbers') as numero
      from (select id from public.soporte_chats where tipo is not null order by creado_el) asked) numbered
    where c.id = numbered.id`)
  // After the chats, whose ids these rows carry. A message's own id joins the chat's `ago` and its
  // place, such as "12 0" for the first one of the chat from 12 minutes ago.
  await add(
    query,
    'soporte_mensajes',
    chats.flatMap(chat =>
      chat.said.map(([autor, contenido, adjunto_url], place) => ({
        id: idOf('support message', `${chat.ago} ${place}`),
        chat_id: idOfChat(chat),
        local_id: chat.restaurant,
        autor,
        contenido,
        adjunto_url: adjunto_url ?? null,
        creado_el: sentAt(chat, place),
      })),
    ),
  )
}
