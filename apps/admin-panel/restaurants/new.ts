/** A further restaurant of an owner. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { newForm, openDialog, openForm, text } from '../../shared/kit/index.ts'
import { masterPin, newPin } from '../../shared/master-pin.ts'
import { _switchLocal } from './switch.ts'

/**
 * Asks for a name, has a server function create the restaurant, shows its master PIN and then
 * switches the panel to it. The form's id and the PIN exist before the form opens, so a repeated
 * save sends the same pair. A form left without a creation ends the work before the PIN dialog and
 * the switch.
 */
export async function _addNewLocal() {
  const form = newForm('new-restaurant', { nombre: '' })
  // it stays the same when an answer is lost and the restaurant is asked for again
  const pin = newPin()
  let isMailed = false
  const isMade = await openForm(form, {
    title: 'Nueva sede',
    button: 'Crear sede',
    doing: 'Creando sede...',
    fields: () =>
      text(form, 'nombre', {
        label: 'Introduce el nombre de la nueva Sede/Restaurante:',
        required: 'El nombre es obligatorio.',
      }),
    save: async () => {
      const { data, error } = await backendClient.functions.invoke('create-further-restaurant', {
        id: form.id,
        nombre: form.values.nombre,
        pin,
        zona_horaria: Intl.DateTimeFormat().resolvedOptions().timeZone,
      })
      if (error) {
        form.refusal = `Ocurrió un error al crear la nueva sede: ${error.message}`
        return null
      }
      isMailed = data.pin_enviado
      return { error }
    },
  })
  if (!isMade) return
  await openDialog(close => ({
    title: `Sede "${form.values.nombre.trim()}" creada correctamente.`,
    size: 'small',
    body: html`<div class="grid justify-items-center gap-4 text-center">${masterPin(pin, isMailed)}</div>`,
    actions: html`<button class="btn btn-primary btn-lg btn-block" @click=${() => close()}>Entrar</button>`,
  }))
  // The id sent to the server was the form's own, so it already names the new restaurant. The
  // switch comes last because it reloads the page, which would take the PIN off the screen.
  await _switchLocal(form.id)
}
