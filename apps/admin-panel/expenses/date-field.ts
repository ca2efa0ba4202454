/** The day on a document: it decides in which quarter the document counts. */
import { type Form, text } from '../../shared/kit/index.ts'
import { today } from '../today.ts'

export const dateField = (form: Form<{ fecha: string }>) =>
  text(form, 'fecha', {
    label: 'Fecha de la factura',
    type: 'date',
    atOnce: false,
    hint: form.values.fecha ? undefined : 'Sin fecha no cuenta en ningún trimestre.',
    check: day => (day >= '2000-01-01' && day <= today() ? undefined : 'Esa fecha no puede ser.'),
  })
