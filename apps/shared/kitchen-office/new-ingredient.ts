/** Adds an ingredient that no document of a supplier has named. */
import { html } from 'lit-html'
import { typedQuantity } from '../../../domain/typed-number.ts'
import { currency } from '../currency.ts'
import { icon } from '../icon.ts'
import { busyLabel, newForm, openForm, saveRow, text, unitPriceField, unitPriceIn } from '../kit/index.ts'
import { showToast } from '../toast.ts'
import { suggestMermaIA } from './assistant/waste.ts'
import { loadRecipes } from './data.ts'
import { office } from './state.ts'

export async function openAddIngredienteGlobal() {
  // Every value is text until it is saved. The waste starts at "0", so somebody who ignores that
  // field stores an ingredient without waste.
  const form = newForm('new-ingredient', { nombre: '', coste: '', unidad: '', merma: '0' })
  const missing = office.host?.words.nameAndCost
  const number = (typed: string) => (typedQuantity(typed) === undefined ? 'Escribe un número.' : undefined)
  const isStored = await openForm(form, {
    title: 'Nuevo Ingrediente',
    // A function, so each drawing takes the values of that moment; the button for the waste hands
    // over the form itself.
    fields: () => [
      text(form, 'nombre', {
        label: 'Nombre del ingrediente',
        required: missing,
        capitals: 'sentences',
        most: 200,
      }),
      unitPriceField(form, 'coste', { label: `Coste/unidad (${currency().symbol})`, required: missing }),
      text(form, 'unidad', { label: 'Unidad (kg, l, ud)', capitals: 'none', most: 30 }),
      text(form, 'merma', {
        label: 'Merma (%)',
        keyboard: 'decimal',
        check: number,
        hint: '% de desperdicio al limpiar/cortar (ej. salmón: 30%, lubina entera: 45%). Inflará el coste real en el escandallo.',
      }),
      html`<button class="btn justify-self-start" type="button" @click=${() => suggestMermaIA(form)}>
        ${busyLabel('suggestMermaIA', html`${icon('auto_awesome')} Sugerir merma con IA`, 'Preguntando...')}
      </button>`,
    ],
    save: () => {
      const { nombre, coste, unidad, merma } = form.values
      // The row takes the form's id, so a second try from the same form names the same ingredient.
      // The waste is held between 0 and 99: 120 is stored as 99, -5 as 0, and text that can't be
      // read as 0.
      return saveRow('ingredientes', undefined, {
        id: form.id,
        local_id: office.restaurantId,
        nombre,
        coste_unidad: unitPriceIn(coste),
        unidad_medida: unidad,
        merma_pct: Math.min(99, Math.max(0, typedQuantity(merma) ?? 0)),
      })
    },
  })
  // Leaving the form ends here, without loading or a message.
  if (!isStored) return
  // Comes before the message, so the new ingredient can already be chosen for a dish when the
  // person reads that it is saved.
  await loadRecipes()
  showToast('Ingrediente guardado ✓')
}
