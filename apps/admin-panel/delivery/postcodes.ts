/** Where the web page delivers as long as the restaurant has no place on the map: to listed postcodes, for one fee. */
import { html } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { inField } from '../../../domain/typed-number.ts'
import { country, currency, formatPriceNum } from '../../shared/currency.ts'
import { newForm, numberField, numberIn, text } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, type Restaurant } from '../restaurant.ts'

/**
 * The fields hold text, the fees too; save() turns them into the list and the numbers that are
 * stored.
 */
const form = newForm('dc-postcodes', { codigos: '', tarifa_envio: '', minimo_delivery: '' })

/**
 * A stored list becomes one line, such as "11540, 11550", and no list becomes an empty field. Fees
 * that were not set are shown as 0.
 */
const storedIn = ({ config_servicio }: Restaurant): typeof form.values => ({
  codigos: (config_servicio.codigos_postales_permitidos ?? []).join(', '),
  tarifa_envio: inField(config_servicio.tarifa_envio ?? 0),
  minimo_delivery: inField(config_servicio.minimo_delivery ?? 0),
})

/**
 * An undefined value is a field that was not changed and is left out of the spread, so the stored
 * one stands; the rest of config_servicio is carried over from the row at hand. Codes may be
 * parted by commas, semicolons or blanks: "11540, 11550;11560" gives three. An emptied field
 * matches nothing, and the null that match returns becomes an empty list, which clears the codes.
 */
const save = () =>
  savePageForm(
    form,
    ({ codigos, tarifa_envio, minimo_delivery }) =>
      changeRestaurant(({ config_servicio }) => ({
        config_servicio: {
          ...config_servicio,
          ...(codigos !== undefined && { codigos_postales_permitidos: codigos.match(/[^\s,;]+/g) ?? [] }),
          ...(tarifa_envio !== undefined && { tarifa_envio: numberIn(tarifa_envio) }),
          ...(minimo_delivery !== undefined && { minimo_delivery: numberIn(minimo_delivery) }),
        },
      })),
    'Códigos postales guardados ✓',
  )

/**
 * Drawn by index.ts only while the restaurant has no point on the map. The values stay in
 * config_servicio after that, as saving an address does not touch them.
 */
export const postcodesSection = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save,
    button: 'Guardar Códigos',
    look: 'card mt-4 gap-4 bg-base-100 p-5',
    // Country and currency are asked at each drawing, not once at the start, so the sample
    // postcode, the symbol and the sample amounts follow the restaurant's settings.
    fields: () => html`
      <div>
        <h2 class="text-lg font-semibold">Reparto por códigos postales</h2>
        <p class="max-w-prose text-sm opacity-75">
          Sin la dirección del restaurante no se pueden medir distancias. Hasta entonces, tu web acepta pedidos a domicilio
          para estos códigos postales.
        </p>
      </div>
      ${text(form, 'codigos', {
        label: 'Códigos postales',
        placeholder: country().postcode,
        hint: 'Separados por comas.',
        most: 500,
      })}
      <div class="grid grid-cols-2 gap-4 sm:max-w-md">
        ${numberField(form, 'tarifa_envio', { label: `Envío (${currency().symbol})`, placeholder: formatPriceNum(asMuchAs(2.5, currency().code)) })}
        ${numberField(form, 'minimo_delivery', { label: `Mín. (${currency().symbol})`, placeholder: String(asMuchAs(10, currency().code)) })}
      </div>`,
  })
