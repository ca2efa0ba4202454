/** Ready mails for a restaurant's customers, as markup that every mail program shows. */
import { asMarkup } from './campaigns.ts'
import { plainName } from './plain-name.ts'
import type { WebButton } from './web-buttons.ts'

/**
 * Name, address, phone and logo are plain texts here; they become markup where they are placed, so
 * they must not be escaped beforehand.
 */
export interface Sender {
  id: string
  nombre: string
  logo_url?: string | null
  direccion?: string | null
  telefono?: string | null
  /** Buttons for the restaurant's web pages; all of them where nothing is said. */
  ofrece?: WebButton[]
}

/**
 * Styles stand in each element because many mail programs drop style sheets. The blocks repeat
 * font and width so that they line up as one sheet; `border-box` keeps their padding within the
 * 600 pixels.
 */
const font = 'font-family:Arial,Helvetica,sans-serif'
const width = 'box-sizing:border-box;max-width:600px;margin:0 auto'

/**
 * Takes `words` as markup. A text that a restaurant writes has to pass through `asMarkup` first.
 */
const round = (address: string, words: string, colour: string) =>
  `<a href="${address}" style="display:inline-block;margin-top:12px;padding:14px 28px;border-radius:999px;background:${colour};color:#ffffff;text-decoration:none;font-weight:bold">${words}</a>`

const booking = ({ id }: Sender) => `/reservar/?local=${id}`
const takeaway = ({ id }: Sender) => `/llevar/?local=${id}`
const delivery = ({ id }: Sender) => `/domicilio/?local=${id}`

/**
 * Already markup, fit for an element or an attribute. Escaping it again would show the entities to
 * the reader.
 */
const nameOf = ({ nombre }: Sender) => asMarkup(plainName(nombre))

/**
 * Callers ask for it only when there is a `logo_url`; the empty string merely satisfies the type.
 * The name is what a reader sees while pictures are blocked.
 */
const logo = (sender: Sender, look: string) =>
  `<img src="${asMarkup(sender.logo_url ?? '')}" alt="${nameOf(sender)}" style="${look}">`

/** The restaurant in a dark band. */
const darkHead = (sender: Sender) => {
  const name = nameOf(sender)
  return `<div style="${width};${font};background:#111827;border-radius:16px 16px 0 0;padding:24px;text-align:center;color:#ffffff">
${sender.logo_url ? logo(sender, 'height:50px') : `<b style="font-size:22px">${name}</b>`}
<div style="margin-top:8px;font-size:12px;color:#9ca3af">${name}</div>
</div>`
}

/**
 * The middle of a mail. Its corners are square because the head above rounds the top ones and
 * `foot` the bottom ones. `inside` is markup.
 */
const block = (ground: string, inside: string, align = 'center') =>
  `<div style="${width};${font};background:${ground};padding:32px 24px;text-align:${align};color:#1f2937;line-height:1.6">
${inside}
</div>`

const foot = (words: string) =>
  `<div style="${width};${font};background:#f3f4f6;border-radius:0 0 16px 16px;padding:16px 24px;text-align:center;font-size:12px;color:#6b7280">${words}</div>`

const title = (words: string, colour: string) =>
  `<h1 style="margin:0 0 8px;font-size:30px;line-height:1.2;color:${colour}">${words}</h1>`

/**
 * `body` is a function because head, links and signature depend on the restaurant; `subject` is
 * plain text and the same for all.
 */
interface Template {
  label: string
  subject: string
  body: (sender: Sender) => string
}

/**
 * The type demands each of the four keys, so a new template needs its name there too. Marks such
 * as `{{nombre}}` are ordinary text to this code and remain in the markup it answers.
 */
export const mailTemplates: Record<'promo' | 'news' | 'gift' | 'clean', Template> = {
  promo: {
    label: 'Promo',
    subject: '¡20% DESCUENTO solo para ti! 🎁',
    // Head, block and foot are joined without a wrapper, so their order is the order in the mail.
    body: sender =>
      darkHead(sender) +
      block(
        '#eff6ff',
        `${title('¡20% DESCUENTO', '#1d4ed8')}
<p style="font-size:18px;font-weight:bold">solo para ti este fin de semana</p>
<p>Reserva tu mesa y disfruta de nuestra carta con un descuento para los clientes del club.</p>
${round(booking(sender), 'Reservar ahora →', '#2563eb')}`,
      ) +
      foot('Válido del viernes al domingo. No acumulable con otras ofertas.'),
  },
  news: {
    label: 'Nueva carta',
    subject: '¡Nueva carta de temporada disponible! 🌿',
    // Its button leads to the takeaway page, where the promotion's leads to the booking page.
    body: sender =>
      darkHead(sender) +
      block(
        '#ecfdf5',
        `${title('¡Nueva carta de temporada!', '#047857')}
<p>Hemos renovado la carta con producto de temporada: verduras frescas, pescado del día y carnes seleccionadas.</p>
${round(takeaway(sender), 'Ver la nueva carta →', '#059669')}`,
      ) +
      foot('Te esperamos. Reservas: contacta con nosotros.'),
  },
  gift: {
    label: 'Regalo',
    subject: '¡Tienes un regalo esperándote! 🎂',
    // Has no button: the guest shows the code at the table. `{{codigo_regalo}}` is still to be
    // replaced when this returns.
    body: sender =>
      darkHead(sender) +
      block(
        '#fffbeb',
        `<div style="font-size:56px;line-height:1.2">🎂</div>
${title('¡Tienes un postre gratis!', '#b45309')}
<p>Gracias por tu fidelidad. En tu próxima visita te invitamos a un postre de la selección de la casa.</p>
<div style="display:inline-block;margin:12px 0;padding:16px 24px;background:#ffffff;border-radius:12px;font:bold 22px monospace;letter-spacing:3px">{{codigo_regalo}}</div>
<p>Válido durante los próximos 30 días.</p>`,
      ) +
      foot('Enseña este código al camarero.'),
  },
  clean: {
    label: 'En blanco',
    subject: '',
    // A start for the restaurant's own words: aligned left like a letter, signed with its name,
    // and without a foot.
    body: sender =>
      darkHead(sender) +
      block(
        '#ffffff',
        `<h2 style="margin:0 0 12px">Hola, {{nombre}}</h2>
<p>Escribe aquí tu mensaje personalizado...</p>
<p>Un saludo,<br><b>${nameOf(sender)}</b></p>`,
        'left',
      ),
  },
}

/** An AI's message between the restaurant's head and the ways to come back to it. */
export function framed(message: string, sender: Sender, picture = '') {
  // `message` goes in unchanged, so it must be markup already. `picture` is an address; when it is
  // empty, its block is left out.
  const { logo_url, direccion, telefono, ofrece } = sender
  const name = nameOf(sender)
  // Smaller than `round`, so that several fit side by side; as inline blocks they wrap on a narrow
  // screen.
  const way = (address: string, words: string, colour: string) =>
    `<a href="${address}" style="display:inline-block;margin:4px;padding:12px 16px;border-radius:10px;background:${colour};color:#ffffff;text-decoration:none;font-weight:bold;font-size:14px">${words}</a>`
  // The order of the keys is the order of the buttons. The type makes a new kind of `WebButton`
  // fail to compile until it has its link here.
  const ways: Record<WebButton, string> = {
    reservas: way(booking(sender), '📅 Reservar mesa', '#2563eb'),
    llevar: way(takeaway(sender), '🛍️ Para llevar', '#059669'),
    domicilio: way(delivery(sender), '🛵 A domicilio', '#7c3aed'),
  }
  // Without `ofrece` the optional call gives undefined and `??` turns that into true, so all
  // buttons stay. A list answers true or false itself: `['domicilio']` keeps one and `[]` none.
  // The cast is needed because `Object.entries` types its keys as plain strings.
  const offered = Object.entries(ways).filter(([name]) => ofrece?.includes(name as WebButton) ?? true)
  // When nothing is offered, the grey block goes as a whole, so its heading never stands without
  // buttons.
  return `<div style="${width};${font};background:#ffffff;padding:24px;text-align:center;border-bottom:1px solid #e5e7eb">
${logo_url ? logo(sender, 'max-height:80px;max-width:200px') : `<h1 style="margin:0;font-size:24px;color:#111827">${name}</h1>`}
</div>
${picture ? `<div style="${width}"><img src="${asMarkup(picture)}" alt="" style="display:block;width:100%;max-width:600px"></div>` : ''}
${message}
${
  offered.length
    ? `<div style="${width};${font};background:#f3f4f6;padding:20px;text-align:center">
<p style="margin:0 0 8px;color:#4b5563">Haz tu pedido o reserva</p>
${offered.map(([, link]) => link).join('')}
</div>`
    : ''
}
<div style="${width};${font};background:#111827;padding:20px;text-align:center;font-size:13px;line-height:1.6;color:#d1d5db">
<b style="color:#ffffff">${name}</b>${direccion ? `<br>${asMarkup(direccion)}` : ''}${telefono ? `<br>Tel: ${asMarkup(telefono)}` : ''}
</div>`
}
