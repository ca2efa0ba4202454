/** Last step before the payment: who has ordered, and what the rider and the club should know. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { isEmail } from '../../shared/is-email.ts'
import { longText, text, toggle } from '../../shared/kit/fields.ts'
import { form, isDelivery, page, restaurant, tarifaEnvio, whereTo } from '../state.ts'
import { cashback } from './cashback.ts'
import { when } from './when.ts'

/**
 * The time is asked for once in the whole checkout. For collection it is asked here, and for a
 * delivery with a map here too, under the destination. For a delivery without a map nothing is
 * drawn at this place, because the step before has already asked for address and time. At the end,
 * cashback() adds nothing for guests or for members without a balance.
 */
export const yourData = () => html`
  ${isDelivery() ? (page.delivery.from ? [destination(), when('¿Cuándo lo quieres?')] : nothing) : when('¿Cuándo lo recoges?')}
  <div class="grid grid-cols-2 gap-3">
    ${text(form, 'nombre', {
      label: 'Nombre',
      required: 'Nombre y telefono son obligatorios',
      autocomplete: 'name',
      capitals: 'words',
      most: 100,
    })}
    ${text(form, 'telefono', {
      label: 'Teléfono',
      required: 'Nombre y telefono son obligatorios',
      type: 'tel',
      autocomplete: 'tel',
      most: 40,
    })}
  </div>
  ${text(form, 'email', {
    label: 'Email',
    required: 'El email es obligatorio para enviarte la confirmación',
    check: email => (isEmail(email) ? undefined : 'Introduce un email válido'),
    hint: 'Te enviaremos la confirmación y sumarás puntos del Club.',
    type: 'email',
    autocomplete: 'email',
    placeholder: 'nombre@ejemplo.com',
    most: 254,
  })}
  ${club()} ${cashback()}`

/**
 * Drawn only when page.delivery.from is set, that is, when the address was chosen before the menu.
 * It is shown for reading, not for typing; what can still be added is the floor and a note for the
 * rider, two fields that the typed-address step does not have.
 */
const destination = () => {
  const { zona } = whereTo()
  // A fee of 0 counts as false and is announced as free delivery, where the sum below simply
  // leaves out the row.
  const fee = tarifaEnvio() ? `Envío ${formatPrice(tarifaEnvio())}` : 'Envío gratis 🎁'
  return html`
    <section class="rounded-field bg-base-200 p-3">
      <h3 class="text-sm opacity-75">Entregar en</h3>
      <p class="font-medium wrap-anywhere">${page.delivery.picked?.formatted}</p>
      <p class="text-sm wrap-anywhere">Zona ${zona?.nombre} · ${fee} · ETA ~${zona?.tiempo_estimado_min} min</p>
    </section>
    ${text(form, 'piso', { label: 'Piso / Puerta', placeholder: '3º B', most: 20 })}
    ${longText(form, 'notas_repartidor', {
      label: 'Notas para el repartidor (opcional)',
      placeholder: 'Ej: tocar timbre 2 veces, dejar en portería, alergia a frutos secos…',
      most: 240,
    })}`
}

/** Whether somebody is in the club is told to nobody else: the points of strangers are added up by the backend. */
const club = () =>
  page.cliente
    ? html`<p class="font-medium">¡Hola ${page.cliente.nombre}! Tienes ${page.cliente.puntos} puntos</p>`
    : html`${toggle(form, 'clubOptIn', {
        label: `Sumar puntos del Club ${restaurant().nombre}`,
        hint: 'Acumula puntos y cashback en cada pedido',
      })}
      ${form.values.clubOptIn ? whoCollects : nothing}`

/** Guests who are no members yet would wait for the points in vain. */
const whoCollects = html`<p class="text-sm">
  Van a la tarjeta del Club que tiene tu email o tu teléfono. ¿Aún no eres socio? Hazte antes en «Iniciar sesión», arriba.
</p>`
