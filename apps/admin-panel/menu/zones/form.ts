/** The form of a price zone, new or known. Whether it is switched on stays as it is. */
import type { Rows } from '../../../../domain/rows.ts'
import { inField } from '../../../../domain/typed-number.ts'
import { newForm, numberField, numberIn, openForm, saveRow, text } from '../../../shared/kit/index.ts'
import { page } from '../../state.ts'

const blank = { nombre: '', descripcion: '', recargo_pct: '' }

/** True when the list is to be read anew: also after a refusal, as others may have changed or deleted the zone. */
export async function openZone(zone?: Rows['zonas_precio']) {
  const form = newForm(
    'zona',
    blank,
    zone && { ...zone, recargo_pct: inField(zone.recargo_pct).replace('.', ',') },
  )
  const stored = await openForm(form, {
    title: 'Zona de Precio',
    fields: () => [
      text(form, 'nombre', {
        label: 'Nombre',
        required: 'El nombre es obligatorio.',
        placeholder: 'Terraza, VIP, Barra...',
        capitals: 'words',
      }),
      text(form, 'descripcion', { label: 'Descripcion', placeholder: 'Descripcion opcional' }),
      numberField(form, 'recargo_pct', {
        label: 'Recargo (%)',
        placeholder: '0',
        hint: '0% = precio base. 10% = +10% sobre el precio de la carta.',
      }),
    ],
    save: () =>
      saveRow('zonas_precio', zone, {
        ...form.values,
        id: form.id,
        local_id: page.adminLocalId,
        recargo_pct: numberIn(form.values.recargo_pct),
      }),
  })
  return stored || Boolean(form.refusal)
}
