/** The photo of the dish: taken or chosen here, or one that lies at an address. */
import { html } from 'lit-html'
import { change } from '../../shared/kit/index.ts'
import { picture } from '../../shared/kit/picture.ts'
import { page } from '../data.ts'
import { editor } from './editor.ts'

/**
 * Both inputs write to the same field. While a chosen photo waits in uploads, the address box
 * stays empty; typing an address drops that photo first, so only one of them counts. The check
 * ignores spaces around the address and refuses one that begins with a bare host name. The folder
 * is read at each drawing, once the restaurant is known too.
 */
export const pictureField = () => html`<div class="grid gap-3">
  ${picture(editor.form, 'imagen_url', {
    label: 'Foto del plato',
    bucket: 'productos',
    folder: `${page.restaurantId}/recetas`,
    sign: 'restaurant',
    size: 1200,
    check: address =>
      /^(https?:|blob:|data:|\/)/.test(address.trim())
        ? undefined
        : 'La dirección de la foto empieza por https://',
  })}
  <input
    class="input w-full text-base"
    type="url"
    autocomplete="off"
    placeholder="Añadir foto del plato o pegar URL"
    aria-label="Dirección de la foto"
    .value=${editor.form.uploads.has('imagen_url') ? '' : editor.form.values.imagen_url}
    @input=${({ target }: Event) => {
      // it takes the place of one that was chosen
      editor.form.uploads.delete('imagen_url')
      change(editor.form, 'imagen_url', (target as HTMLInputElement).value)
    }}
  />
</div>`
