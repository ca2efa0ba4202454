/** Words for the kitchen about one line of the cart. */
import { html, nothing } from 'lit-html'
import { longText, newForm, openDialog } from '../../shared/kit/index.ts'

/** The note as typed: an empty one takes it away, and none comes when the person leaves. */
export function askNote(name: string, before = '') {
  const form = newForm('dish-note', { note: before })
  return openDialog<string>(close => ({
    title: `Nota para ${name}`,
    close,
    body: html`
      <p class="pb-3 opacity-70">Se enviará a cocina junto al plato.</p>
      ${longText(form, 'note', {
        label: 'Nota',
        placeholder: 'Ej: sin sal, extra picante, alergia gluten…',
        most: 240,
        atOnce: true,
      })}`,
    actions: html`
      <button class="btn btn-ghost btn-lg" @click=${() => close()}>Cancelar</button>
      ${before ? html`<button class="btn btn-lg" @click=${() => close('')}>Borrar</button>` : nothing}
      <button class="btn btn-primary btn-lg" @click=${() => close(form.values.note.trim())}>Guardar</button>`,
  }))
}
