/** The form of a new expense that comes back. */
import { country, currency } from '../../../shared/currency.ts'
import { choice, newForm, numberField, numberIn, openForm, saveRow, text } from '../../../shared/kit/index.ts'
import { page } from '../../state.ts'
import { categoryChoices, loadGastosCategorias } from '../categories.ts'

/**
 * Every value is text, as the fields hold it; `save` turns the amount, the tax and the day into
 * numbers. The tax given here is also what `save` falls back on when that field is left empty.
 */
const blank = {
  nombre: '',
  proveedor_nombre: '',
  proveedor_nif: '',
  categoria_id: '',
  frecuencia: 'mensual',
  dia_del_mes: '1',
  iva_pct: '21',
  importe_base: '',
}

const missing = 'Nombre e importe son obligatorios'

/** True once the expense is stored. */
export async function gdOpenRecurrenteModal() {
  // The categories come first, because `categoryChoices` offers them as soon as the fields are
  // drawn.
  await loadGastosCategorias()
  const form = newForm('rec', blank)
  return openForm(form, {
    title: 'Gasto recurrente',
    fields: () => [
      text(form, 'nombre', {
        label: 'Nombre',
        placeholder: 'Nombre (ej. Alquiler local)',
        required: missing,
      }),
      text(form, 'proveedor_nombre', { label: 'Proveedor', capitals: 'words' }),
      text(form, 'proveedor_nif', { label: `${country().taxId} proveedor`, capitals: 'characters' }),
      choice(form, 'categoria_id', { label: 'Categoría', options: categoryChoices() }),
      text(form, 'importe_base', {
        label: `Importe base (sin ${currency().taxName})`,
        keyboard: 'decimal',
        required: missing,
        check(typed) {
          const amount = numberIn(typed)
          // Both 0 and NaN are falsy: what is not a number is told apart by its own message, while
          // 0 counts as an amount not given.
          if (!amount) return Number.isNaN(amount) ? 'Escribe un número.' : missing
          // The limit looks at the size without the sign: -50 passes, 99999999.99 passes,
          // 100000000 is refused.
          return Math.abs(amount) < 1e8 ? undefined : 'El importe es demasiado grande.'
        },
      }),
      numberField(form, 'iva_pct', {
        label: `${currency().taxName} %`,
        most: Math.max(...country().taxRates),
        whole: country().taxRates.every(Number.isInteger),
      }),
      choice(form, 'frecuencia', {
        label: 'Frecuencia',
        options: { mensual: 'Mensual', trimestral: 'Trimestral', anual: 'Anual' },
      }),
      numberField(form, 'dia_del_mes', { label: 'Día del mes', least: 1, most: 31, whole: true }),
    ],
    save: () => {
      // The three numeric fields are taken out of the texts, so that only their converted values
      // reach the row.
      const { importe_base, iva_pct, dia_del_mes, ...texts } = form.values
      // The row takes the form's own id. A tax of "0" stays 0, but a blank one becomes 21; a day
      // that is empty or 0 becomes 1.
      return saveRow('gastos_recurrentes', undefined, {
        ...texts,
        id: form.id,
        local_id: page.adminLocalId,
        importe_base: numberIn(importe_base),
        // expenses without tax say so: an empty field is not 0
        iva_pct: numberIn(iva_pct.trim() || blank.iva_pct),
        dia_del_mes: numberIn(dia_del_mes) || 1,
      })
    },
  })
}
