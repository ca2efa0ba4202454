/** E-mail campaigns: their kinds and states, and how a mail is made for one customer. */
import type { Rows } from './rows.ts'

export type Campaign = Rows['campanas']

/** Triggers of an automatic campaign: days without any visit or order, or without one of a kind. */
export const triggers: Record<string, { label: string; sign: string }> = {
  inactividad_general: { label: 'Inactividad General', sign: '🔄' },
  sin_delivery: { label: 'Sin Delivery', sign: '🛵' },
  sin_takeaway: { label: 'Sin Takeaway', sign: '🥡' },
}

/** Placeholders in a campaign's body for each customer's own name and codes. */
export const placeholders = {
  name: '{{nombre}}',
  discount: '{{codigo_descuento}}',
  gift: '{{codigo_regalo}}',
}

interface Reader {
  name: string
  discount?: string | null
  gift?: string | null
}

/** Shown in previews and in mails that are sent to try them out. */
export const sampleReader: Reader = {
  name: 'Cliente de Prueba',
  discount: 'DTO-DEMO42',
  gift: 'REG-DEMO42',
}

/** A subject is plain text. */
export const fillIn = (text: string, reader: Reader) =>
  (Object.keys(placeholders) as (keyof typeof placeholders)[]).reduce(
    (filled, what) => filled.replaceAll(placeholders[what], () => reader[what] ?? ''),
    text,
  )

/** A text inside markup, which it cannot change. */
export const asMarkup = (text: string) => text.replace(/[&<>"']/g, letter => `&#${letter.charCodeAt(0)};`)

export interface Sending {
  subject: string
  /** Clean markup. */
  body: string
  reader: Reader
  restaurant: string
  /** Where the reader leaves the list. */
  wayOut: string
  /** A picture that is fetched when the mail is opened. */
  seen?: string
}

/** The mail as a document of its own, with the way out at its foot. */
export function campaignMail({ subject, body, reader, restaurant, wayOut, seen }: Sending) {
  const { name, discount, gift } = reader
  const safe = { name: asMarkup(name), discount: asMarkup(discount ?? ''), gift: asMarkup(gift ?? '') }
  return `<!doctype html>
<html lang="es">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${asMarkup(fillIn(subject, reader))}</title>
</head>
<body style="margin:0;padding:0;background:#f3f4f6">
${fillIn(body, safe)}
<div style="max-width:600px;margin:24px auto 0;padding:16px;border-top:1px solid #d1d5db;text-align:center;font:12px/1.6 Arial,sans-serif;color:#6b7280">
Recibes este email porque eres cliente de ${asMarkup(restaurant)}.<br>
¿No quieres recibir más? <a href="${asMarkup(wayOut)}" style="color:#6b7280">Darse de baja</a>
</div>
${seen ? `<img src="${asMarkup(seen)}" width="1" height="1" alt="">` : ''}
</body>
</html>`
}
