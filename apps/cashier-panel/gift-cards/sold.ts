/** Hands over a gift card that has been paid: its ticket, its picture, and the message to the buyer. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, once, openDialog } from '../../shared/kit/index.ts'
import { whatsApp } from '../../shared/whatsapp.ts'
import { mostrarNotificacion } from '../notice.ts'
import type { CardSale } from '../payment/checkout.ts'
import type { Registered } from '../payment/payment.ts'
import { printTicket } from '../printing/receipts.ts'

type GiftCard = Rows['tarjetas_regalo']

/** Over when the cashier has closed its dialog. */
export async function giveCard({ phrase, phone }: CardSale, { card, payment }: Registered) {
  // A payment registered without a card leaves nothing to hand over, so neither ticket nor dialog
  // appears.
  if (!card) return
  // Ticket and notice come before the picture, so the receipt neither waits for the upload nor is
  // lost if that fails.
  printTicket({ title: 'FACTURA SIMPLIFICADA', lines: payment.items, payment })
  mostrarNotificacion(`Tarjeta ${card.codigo} generada (${payment.metodo_pago})`, 'success')

  /** Where everybody sees it, once it is stored. */
  let picture = ''
  // The dialog reads both texts: a picture wins over a fault, and as long as both are empty it
  // shows the spinner.
  let fault = ''
  // Used for the first attempt and for the retry button. The card is the key of once, the same one
  // that isBusy asks about for the link below.
  const draw = () =>
    once(card, async () => {
      // Clearing the old fault puts the spinner back in place of the message during a retry.
      fault = ''
      try {
        // Assigned only when storing has succeeded entirely, so the link to WhatsApp stays
        // disabled until the address is on the card's row too.
        picture = await storePicture(card, phrase)
      } catch (error) {
        // The failure ends here as text. Nobody awaits draw, so an error passed on would reach no
        // handler.
        fault = `Error al generar la tarjeta: ${(error as Error).message}`
      }
    })
  // Not awaited, so the dialog opens at once while the picture is still being made.
  draw()
  await openDialog(close => ({
    title: `Tarjeta ${card.codigo} generada`,
    close,
    body: html`
      <p class="pb-4">Cobro registrado (${payment.metodo_pago}). Envía la tarjeta al cliente:</p>
      <div class="grid aspect-video place-content-center justify-items-center overflow-hidden rounded-box bg-base-200 text-center">
        ${
          picture
            ? html`<img src=${picture} alt="Tarjeta Regalo ${card.codigo}">`
            : fault
              ? html`<p class="p-4" role="alert">${fault}</p><button class="btn btn-lg" @click=${draw}>Reintentar</button>`
              : html`<span class="loading loading-spinner loading-lg" role="status" aria-label="Dibujando la tarjeta"></span>`
        }
      </div>`,
    actions: html`
      <button class="btn btn-xl text-base" @click=${() => close()}>Cerrar</button>
      <a
        class="btn btn-primary btn-xl flex-1 text-base ${picture ? '' : 'btn-disabled'}"
        href=${picture ? whatsApp(phone, messageOf(card, picture)) : nothing}
        target="_blank"
        rel="noopener"
        aria-disabled=${!picture}
        aria-busy=${isBusy(card)}
        @click=${() => close()}
      >${icon('send')} Enviar por WhatsApp</a>`,
  }))
}

/** Returns the picture's public address. */
async function storePicture(card: GiftCard, phrase: string) {
  // The drawing code is loaded only when a card has really been sold.
  const { drawCard } = await import('./picture.ts')
  const files = backendClient.storage.from('regalos')
  // The time in the name gives a later attempt a path of its own, so it does not collide with a
  // file that an earlier one uploaded before failing.
  const path = `regalo_${card.codigo}_${Date.now()}.jpg`
  const { error } = await files.upload(path, await drawCard(card, phrase))
  if (error) throw error
  const url_imagen = files.publicUrl(path)
  // Written after the upload has succeeded, so the row never receives the address of a picture
  // that failed to upload.
  const kept = await backendClient.from('tarjetas_regalo').update({ url_imagen }).eq('id', card.id)
  if (kept.error) throw kept.error
  return url_imagen
}

/**
 * The amount comes from the stored card, not from the form, and carries the currency's code: 50
 * reads "50 EUR" where the euro is used.
 */
const messageOf = ({ importe_inicial }: GiftCard, picture: string) =>
  `🎁 ¡Felicidades! Aquí tienes tu Tarjeta Regalo de ${importe_inicial} ${currency().code}.

Puedes ver tu tarjeta digital y código de canje en el siguiente enlace:

${picture}`
